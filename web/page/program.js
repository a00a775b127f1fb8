// An instance of the compiled game, in the page or in a worker.
import makeModule from "./game.js";

const encoder = new TextEncoder();

function print(line) {
  if (line.startsWith("error: ")) console.error(line);
  else if (line.startsWith("warning: ")) console.warn(line);
  else console.log(line);
}

export class Program {
  // `parts` is what C++ reaches as members of Module. `prepare` runs before any of the game's code.
  async start(code, parts, prepare = () => {}) {
    this.module = await new Promise((resolve, reject) => {
      const instantiateWasm = (imports, done) => {
        WebAssembly.instantiate(code, imports).then(done).catch(reject);
        return {};
      };
      makeModule({ ...parts, print, printErr: print, instantiateWasm, preRun: [prepare] }).then(resolve, reject);
    });
  }

  // Calls a function that C++ marks with EMSCRIPTEN_KEEPALIVE. A text or bytes arrive there as a pointer and a size.
  // After a crash the game's memory can't be trusted, so nothing is called any more.
  call(name, value, ...others) {
    if (this.stopped) return undefined;
    try {
      // Each frame makes two calls with a number at most. Lists for them would fill Safari's memory for minutes.
      const isNumber = others.length === 0 && typeof value !== "string" && !(value instanceof Uint8Array);
      return isNumber ? this.module[`_${name}`](value) : this.#pass(name, [value, ...others]);
    } catch (error) {
      this.stopped = true;
      this.onCrash(error);
      return undefined;
    }
  }

  #pass(name, values) {
    const { module } = this;
    const blocks = [];
    const numbers = values.flatMap((value) => {
      const bytes = typeof value === "string" ? encoder.encode(value) : value;
      if (!(bytes instanceof Uint8Array)) return value;
      const block = module._malloc(bytes.length + 1);
      blocks.push(block);
      module.HEAPU8.set(bytes, block);
      return [block, bytes.length];
    });
    const result = module[`_${name}`](...numbers);
    for (const block of blocks) module._free(block);
    return result;
  }

  onCrash(error) {
    throw error;
  }
}
