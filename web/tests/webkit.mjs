// The engine of Safari, as Debian has it, behind the part of Playwright's page that the tests use.
//
// It has no touch screen: its touches are made by script, and its name says "Android", or the page would take it for a
// computer.
import fs from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";

const NAME = "Mozilla/5.0 (iPhone; CPU iPhone OS 26_0 like Mac OS X) AppleWebKit/605.1.15 (like Android) Version/26.0 Mobile Safari/604.1";
const BROWSER = fs.readdirSync("/usr/lib").map((folder) => `/usr/lib/${folder}/webkit2gtk-4.1/MiniBrowser`).find(fs.existsSync);
const ELEMENT = "element-6066-11e4-a52e-4f735466cecf"; // WebDriver's key for an element

export class WebKit {
  // `program` runs WebKitWebDriver at this port.
  static async start(program, port, device) {
    const webKit = Object.assign(new WebKit(), { program, device, address: `http://127.0.0.1:${port}` });
    const { sessionId } = await webKit.#ask("POST", "/session", { capabilities: { alwaysMatch: {
      browserName: "MiniBrowser",
      acceptInsecureCerts: true,
      pageLoadStrategy: "none",
      "webkitgtk:browserOptions": { binary: BROWSER, args: ["--automation", `--user-agent=${NAME}`] },
    } } });
    webKit.session = `/session/${sessionId}`;
    await webKit.say("POST", "/timeouts", { script: 300000 });
    return webKit;
  }

  async #ask(method, path, body) {
    const answer = await fetch(this.address + path, { method, body: body && JSON.stringify(body) });
    const { value } = await answer.json();
    if (!answer.ok) throw new Error(`WebKit: ${value.error} ${value.message}`);
    return value;
  }

  say(method, path, body) {
    return this.#ask(method, this.session + path, body);
  }

  async newPage() {
    const page = new Page(this);
    await page.setViewportSize(this.device.viewport);
    return page;
  }

  setDefaultTimeout() {}

  async close() {
    await this.say("DELETE", "");
    await this.program.end();
  }
}

class Page {
  #webKit;
  #listeners = {};

  constructor(webKit) {
    this.#webKit = webKit;
  }

  on(event, listener) {
    this.#listeners[event] = listener;
  }

  // Each answer brings what the page has written to its console since the last one.
  async evaluate(work, value) {
    const { lines, result, fault } = await this.#webKit.say("POST", "/execute/async", {
      script: `const [value, answer] = arguments;
        const take = () => (window.consoleLines ?? []).splice(0);
        Promise.resolve(value).then(${work}).then((result) => answer({ lines: take(), result }), (error) => answer({ lines: take(), fault: String(error) }));`,
      args: [value ?? null],
    });
    for (const [type, text] of lines) this.#listeners[type === "fault" ? "pageerror" : "console"]?.(
      type === "fault" ? { stack: text } : { text: () => text, type: () => type, location: () => ({ url: "" }) });
    if (fault) throw new Error(fault);
    return result;
  }

  async waitForFunction(work, value) {
    while (!(await this.evaluate(work, value))) await sleep(100);
  }

  async goto(address) {
    await this.#webKit.say("POST", "/url", { url: address });
    await this.#listen(address);
  }

  async reload() {
    const address = await this.evaluate(() => ((window.isLeft = true), location.href));
    await this.#webKit.say("POST", "/refresh", {});
    await this.#listen(address);
  }

  // Listens before the page's own scripts have arrived, so that no line is missed.
  async #listen(address) {
    for (let isThere = false; !isThere; await sleep(20))
      isThere = await this.evaluate((wanted) => {
        if (location.href !== wanted || window.isLeft || !document.body) return false;
        window.consoleLines = [];
        for (const type of ["log", "info", "warn", "error"]) {
          const write = console[type].bind(console);
          console[type] = (...words) => (consoleLines.push([type, words.join(" ")]), write(...words));
        }
        addEventListener("error", ({ message }) => consoleLines.push(["fault", message]));
        addEventListener("unhandledrejection", ({ reason }) => consoleLines.push(["fault", String(reason)]));
        return true;
      }, address).catch(() => false); // between two pages
  }

  async setViewportSize({ width, height }) {
    await this.#webKit.say("POST", "/window/rect", { width, height });
    await sleep(300);
    const [wider, higher] = await this.evaluate(() => [outerWidth - innerWidth, outerHeight - innerHeight]);
    await this.#webKit.say("POST", "/window/rect", { width: width + wider, height: height + higher });
  }

  #act(type, actions, parameters) {
    return this.#webKit.say("POST", "/actions", { actions: [{ type, id: type, parameters, actions }] });
  }

  touch(type, points) {
    return this.evaluate(([name, places]) => {
      const target = document.elementFromPoint(places[0]?.x ?? 0, places[0]?.y ?? 0);
      const touches = places.map(({ x, y, id }) => ({ identifier: id, target, clientX: x, clientY: y }));
      const ended = name === "touchend" ? window.touches : [];
      window.touches = touches;
      target.dispatchEvent(Object.assign(new Event(name, { bubbles: true, cancelable: true }), { touches, changedTouches: ended.length ? ended : touches }));
    }, [type, points]);
  }

  touchscreen = {
    tap: async (x, y) => {
      await this.touch("touchstart", [{ x, y, id: 1 }]);
      await sleep(50);
      await this.touch("touchend", []);
    },
  };

  mouse = {
    click: (x, y) => this.#act("pointer", [
      { type: "pointerMove", duration: 0, x: Math.round(x), y: Math.round(y) }, { type: "pointerDown", button: 0 }, { type: "pause", duration: 50 }, { type: "pointerUp", button: 0 },
    ], { pointerType: "mouse" }),
  };

  keyboard = {
    type: async (text) => {
      const focused = await this.#webKit.say("GET", "/element/active");
      await this.#webKit.say("POST", `/element/${focused[ELEMENT]}/value`, { text });
    },
  };

  async screenshot({ path }) {
    const picture = Buffer.from(await this.#webKit.say("GET", "/screenshot"), "base64");
    fs.mkdirSync(new URL(".", `file://${path}`), { recursive: true });
    fs.writeFileSync(path, picture);
    return picture;
  }
}
