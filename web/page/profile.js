// Gives this tab a profile that no other tab has.
const MOST_PROFILES = 64;
const LETTING_GO = 1000; // milliseconds for the page that this one has replaced
const ANSWERING = 3000; // for a tab that is busy loading

function claimByLock(name, patience) {
  return new Promise((resolve, reject) => {
    const hold = () => {
      resolve(true);
      return new Promise(() => {});
    };
    navigator.locks.request(name, { signal: AbortSignal.timeout(patience) }, hold).catch((error) => {
      if (["TimeoutError", "AbortError"].includes(error.name)) resolve(false);
      else reject(error);
    });
  });
}

// Pages from http:// have no locks. A tab leaves a mark while it has a profile; since a killed one leaves it for good,
// whoever finds a mark asks whether anybody is there. storage.js locks out an owner who was too deep asleep to answer.
async function claimByAsking(name) {
  const channel = new BroadcastChannel(name);
  if (localStorage.getItem(name)) {
    const answered = await new Promise((resolve) => {
      channel.onmessage = ({ data }) => data === "mine" && resolve(true);
      channel.postMessage("whose");
      setTimeout(resolve, ANSWERING, false);
    });
    if (answered) {
      channel.close();
      return false;
    }
  }
  const mark = String(Math.random());
  const isMine = () => localStorage.getItem(name) === mark;
  localStorage.setItem(name, mark);
  channel.onmessage = ({ data }) => data === "whose" && isMine() && channel.postMessage("mine");
  addEventListener("pagehide", () => isMine() && localStorage.removeItem(name));
  return true;
}

// The first free number; after a reload the one that the tab had.
export async function claimProfile() {
  const before = Number(sessionStorage.getItem("kerbside/profile"));
  const numbers = new Set([before || 1, ...Array.from({ length: MOST_PROFILES }, (_, i) => i + 1)]);
  for (const number of numbers) {
    const name = `kerbside/profile${number}`;
    const patience = number === before ? 5 * LETTING_GO : LETTING_GO;
    if (!(await (navigator.locks ? claimByLock(name, patience) : claimByAsking(name)))) continue;
    sessionStorage.setItem("kerbside/profile", number);
    return number;
  }
  throw new Error("all profiles are open in other tabs");
}
