// Draws letters with the fonts of the device, for src/engine/ui/emoji_web.cpp.
const MEASURED = 100; // pixels

export class Letters {
  #pen = document.createElement("canvas").getContext("2d", { willReadFrequently: true });

  #choose(size) {
    this.#pen.font = `700 ${size}px "Noto Color Emoji", system-ui, sans-serif`;
    this.#pen.fillStyle = "#FFF";
  }

  advance(character) {
    this.#choose(MEASURED);
    return this.#pen.measureText(String.fromCodePoint(character)).width / MEASURED;
  }

  // `left` and `top` say where the picture's upper left corner is, seen from the pen. `top` counts upwards.
  draw(character, size, shift) {
    const letter = String.fromCodePoint(character);
    this.#choose(size);
    const box = this.#pen.measureText(letter);
    const left = Math.floor(shift - box.actualBoundingBoxLeft) - 1;
    const top = Math.ceil(box.actualBoundingBoxAscent) + 1;
    const width = Math.ceil(shift + box.actualBoundingBoxRight) + 1 - left;
    const height = top + Math.ceil(box.actualBoundingBoxDescent) + 1;
    Object.assign(this.#pen.canvas, { width, height }); // clears it, and forgets the font
    this.#choose(size);
    this.#pen.fillText(letter, shift - left, top);
    return { width, height, left, top, pixels: this.#pen.getImageData(0, 0, width, height).data };
  }
}
