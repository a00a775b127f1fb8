// The text field that a phone gets over the game's own, since only a real one opens its keyboard. The game gives the
// styles and pictures; see src/client/text_field_web.cpp.
const TYPES = ["text", "password", "email", "text", "tel", "url"]; // InputType; numbers are checked by the game
const NUMBER = 3;
const NAME = 24; // letters; a name is typed anew, and a longer text goes on
const LINES = 3; // in sight above the keyboard of a phone that lies on its side
const ACTIONS = ["enter", "done", "go", "next", "search", "send"]; // IMEAction

function element(tag, style, properties = {}) {
  const made = Object.assign(document.createElement(tag), properties);
  made.style.cssText = style;
  return made;
}

function button(style, type, picture) {
  const made = element("button", style, { type });
  if (picture) {
    const canvas = element("canvas", "width: 24px; height: 24px; display: block; margin: auto", { width: picture.width, height: picture.height });
    canvas.getContext("2d").putImageData(picture, 0, 0);
    made.append(canvas);
  }
  made.onmousedown = (event) => event.preventDefault(); // the field keeps the focus until the click has come
  return made;
}

export class TextField {
  pictures = {}; // of the two buttons
  #program;
  #shown;

  constructor(program) {
    this.#program = program;
    // The game opens it when the finger comes down, and some phones show their keyboard only when it goes up.
    addEventListener("touchend", (event) => event.target.id === "game" && this.#shown?.input.focus());
  }

  show(wanted) {
    this.hide(this.#shown?.id);
    const { id } = wanted;
    const tell = (name, ...values) => this.#shown?.input === input && this.#program.call(name, id, ...values);
    const kind = wanted.isMultiline ? { rows: LINES } : { type: TYPES[wanted.type] };
    const input = element(wanted.isMultiline ? "textarea" : "input", wanted.inputStyle, {
      ...kind,
      inputMode: wanted.type === NUMBER ? "numeric" : "",
      enterKeyHint: ACTIONS[wanted.action],
      placeholder: wanted.placeholder,
      value: wanted.text,
      autocomplete: "off",
    });
    input.addEventListener("input", () => tell("FieldChanged", input.value));
    input.addEventListener("keydown", (event) => event.key === "Escape" && tell("FieldLeft"));
    // These two also come in the middle of the game's own call.
    input.addEventListener("focus", () => queueMicrotask(() => tell("FieldFocused")));
    input.addEventListener("blur", () => queueMicrotask(() => document.hasFocus() && tell("FieldLeft")));
    if (wanted.maxLength > 0) input.maxLength = wanted.maxLength;
    const close = button(wanted.closeStyle, "button", this.pictures.close);
    close.addEventListener("click", () => tell("FieldLeft"));
    const form = element("form", wanted.containerStyle, { noValidate: true });
    form.append(close, input, button(wanted.submitStyle, "submit", this.pictures.submit));
    form.onsubmit = (event) => {
      event.preventDefault();
      tell("FieldSubmitted", input.value);
    };
    const overlay = element("div", wanted.overlayStyle, { id: "field" });
    overlay.addEventListener("mousedown", (event) => event.target === overlay && event.preventDefault());
    overlay.addEventListener("click", (event) => event.target === overlay && tell("FieldLeft"));
    overlay.append(form);
    document.body.append(overlay);
    this.#shown = { id, input, overlay };
    input.focus();
    if (wanted.text.length <= NAME) input.select();
  }

  hide(id) {
    if (!this.#shown || this.#shown.id !== id) return;
    const { overlay } = this.#shown;
    this.#shown = undefined;
    overlay.remove();
    scrollTo(0, 0); // some iPhones leave the page shifted, as it was above the keyboard
  }

  // As by its cross. False: there is none.
  leave() {
    const shown = this.#shown;
    if (shown) this.#program.call("FieldLeft", shown.id);
    return Boolean(shown);
  }

  setValue(id, text) {
    if (this.#shown?.id !== id || this.#shown.input.value === text) return;
    const { input } = this.#shown;
    const caret = input.selectionStart - Math.max(0, input.value.length - text.length);
    input.value = text;
    if (input.selectionStart !== null) input.setSelectionRange(caret, caret); // he goes on where he was
  }

  value(id) {
    return this.#shown?.id === id ? this.#shown.input.value : "";
  }
}
