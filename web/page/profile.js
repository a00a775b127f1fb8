// Gives this tab a profile that no other tab has.
const MOST_PROFILES = 64;
const LETTING_GO = 5000; // milliseconds for the page that a reload has replaced
const ANSWERING = 2000;

function takeLock(name, options) {
  return new Promise((resolve, reject) => {
    const hold = (lock) => {
      resolve(lock !== null);
      // A page that may come back keeps its locks on iPhones, and would make a stranger of the next one.
      return lock && new Promise((letGo) => addEventListener("pagehide", letGo));
    };
    navigator.locks.request(name, options, hold).catch((error) => (options.signal?.aborted ? resolve(false) : reject(error)));
  });
}

// Running out of time proves nothing on a slow phone: the last word is always the browser's.
async function claimByLock(name, wasOurs) {
  return (wasOurs && (await takeLock(name, { signal: AbortSignal.timeout(LETTING_GO) }))) || takeLock(name, { ifAvailable: true });
}

// Pages from http:// have no locks. A tab leaves a mark while it has a profile; since a killed one leaves it for good,
// a tab that finds a mark asks whether its owner is still there. storage.js locks out an owner who was too deep asleep
// to answer.
async function claimByAsking(name) {
  if (localStorage.getItem(name) && (await isAnswered(name))) return false;
  const mark = String(Math.random());
  const isMine = () => localStorage.getItem(name) === mark;
  localStorage.setItem(name, mark);
  const doorman = new Worker(new URL("doorman.js", import.meta.url), { name });
  addEventListener("storage", () => isMine() || doorman.terminate());
  addEventListener("pagehide", () => isMine() && localStorage.removeItem(name));
  return true;
}

async function isAnswered(name) {
  const channel = new BroadcastChannel(name);
  let answered = false;
  channel.onmessage = ({ data }) => (answered ||= data === "mine");
  // In steps, so that a long stall of this tab counts as one.
  for (let waited = 0; waited < ANSWERING && !answered; waited += 100) {
    channel.postMessage("whose");
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  channel.close();
  return answered;
}

// The first free number; after a reload the one that the tab had.
export async function claimProfile() {
  const before = Number(sessionStorage.getItem("kerbside/profile"));
  const numbers = new Set([before || 1, ...Array.from({ length: MOST_PROFILES }, (_, i) => i + 1)]);
  for (const number of numbers) {
    const name = `kerbside/profile${number}`;
    if (!(await (navigator.locks ? claimByLock(name, number === before) : claimByAsking(name)))) continue;
    sessionStorage.setItem("kerbside/profile", number);
    return number;
  }
  throw new Error("all profiles are open in other tabs");
}
