// Keys, typed text and the clipboard.
import { ifAllowed } from "./host.js";

const NAMES = {
  Enter: "Return", Equal: "Equals", Backquote: "BackQuote", NumpadAdd: "PadPlus", NumpadSubtract: "PadMinus", NumpadDecimal: "PadPeriod",
};

// The engine's name for the key at this place of the keyboard: KeyW is W, ShiftLeft LeftShift, Numpad8 Pad8.
function nameOf(code) {
  return NAMES[code] ?? code.replace(/^(Key|Arrow)/, "").replace("Numpad", "Pad").replace(/^(.+)(Left|Right)$/, "$2$1");
}

// The browser keeps the keys for reloading, full screen and its tools, and all shortcuts.
function belongsToBrowser(event) {
  return event.ctrlKey || event.metaKey || ["F5", "F11", "F12"].includes(event.code);
}

export class Keys {
  #program;
  #field = document.getElementById("typing"); // unseen; accents and other scripts are composed only in a real field
  #typing = false;
  #held = new Set(); // names of the keys that are down, without Shift, Control and the like
  #lastEscape = -Infinity;

  constructor(program) {
    this.#program = program;
    const layout = navigator.keyboard?.getLayoutMap(); // only Chromium tells, and only pages from https://
    ifAllowed("to name keys", layout?.then((letters) => {
      for (const [code, letter] of letters) program.call("KeyPrinted", nameOf(code), letter.codePointAt(0));
    }));
    addEventListener("keydown", (event) => this.#key(event, true));
    addEventListener("keyup", (event) => this.#key(event, false));
    this.#field.addEventListener("input", (event) => event.isComposing || this.#takeText());
    this.#field.addEventListener("compositionend", () => this.#takeText());
    this.#field.addEventListener("paste", (event) => {
      event.preventDefault();
      program.call("TextPasted", event.clipboardData.getData("text/plain"));
    });
  }

  set typing(on) {
    this.#typing = on;
    const focused = document.activeElement === this.#field;
    if (on && !focused) this.#field.focus();
    if (!on && focused) this.#field.blur();
  }

  // Presses Escape for the game, because the browser doesn't report the Escape that frees the pointer.
  pressEscape() {
    if (performance.now() - this.#lastEscape < 500) return;
    for (const down of [true, false]) this.#program.call("KeyChanged", "Escape", down, false);
  }

  #key(event, down) {
    const inOtherControl = event.target !== this.#field && event.target.closest?.("form, button, a");
    // Safari ends a composition before it reports the key that ended it. Only the old key code still tells.
    const isComposing = event.isComposing || (this.#typing && event.keyCode === 229);
    if (down && (inOtherControl || isComposing)) return;
    if (event.code === "Escape") this.#lastEscape = performance.now();
    // On a Mac, Command is the key for shortcuts. On Windows, AltGr also reports Control, though it only types letters.
    const isShortcut = (event.ctrlKey || event.metaKey) && !event.getModifierState("AltGraph");
    this.#program.call("KeyChanged", "LeftControl", isShortcut, true);
    const name = nameOf(event.code);
    const known = this.#program.call("KeyChanged", name, down, event.repeat);
    this.#keepHeld(event, name, down);
    const becomesText = this.#typing && !["Enter", "Tab"].includes(event.key);
    if (known && !becomesText && !inOtherControl && !belongsToBrowser(event)) event.preventDefault();
  }

  // While Command is held, a Mac doesn't report when other keys are released.
  #keepHeld(event, name, down) {
    if (!down) this.#held.delete(name);
    else if (!event.getModifierState(event.key)) this.#held.add(name);
    if (down || event.key !== "Meta") return;
    for (const held of this.#held) this.#program.call("KeyChanged", held, false, false);
    this.#held.clear();
  }

  #takeText() {
    if (this.#field.value) this.#program.call("TextTyped", this.#field.value);
    this.#field.value = "";
  }
}
