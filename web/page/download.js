// Downloads what web/pack.mjs has packed. The page unpacks it itself, so the web server needs no special settings.
import { Stop, showProgress, showStall } from "./curtain.js";
import { sizes } from "./sizes.js";

const total = Object.values(sizes).reduce((sum, size) => sum + size);
const PATIENCE = 10000; // milliseconds without news from the server
let received = 0;
let running = 0;
let impatience;

function watch() {
  clearTimeout(impatience);
  showStall(false);
  if (running) impatience = setTimeout(showStall, PATIENCE, true);
}

async function unpacked(name) {
  ++running;
  watch();
  try {
    const response = await fetch(new URL(name, import.meta.url));
    if (!response.ok) throw new Error(`status ${response.status}`);
    const count = new TransformStream({
      transform(chunk, next) {
        received += chunk.length;
        watch();
        showProgress(received / total);
        next.enqueue(chunk);
      },
    });
    return await new Response(response.body.pipeThrough(count).pipeThrough(new DecompressionStream("gzip"))).arrayBuffer();
  } catch (error) {
    throw new Stop("noDownload", `${name}: ${error.message}`);
  } finally {
    --running;
    watch();
  }
}

export async function downloadCode() {
  const code = await unpacked("code.pack");
  return WebAssembly.compile(code).catch((error) => {
    throw new Stop("oldBrowser", error.message);
  });
}

// Paths and their bytes. The pack is a line of JSON with paths and sizes, then one file after another.
export async function downloadFiles() {
  const pack = new Uint8Array(await unpacked("files.pack"));
  let end = pack.indexOf(10) + 1;
  const list = JSON.parse(new TextDecoder().decode(pack.subarray(0, end)));
  return new Map(list.map(([path, size]) => [path, pack.subarray(end, (end += size))]));
}

// A file that the site's operator keeps beside index.html; null when there is none.
export async function operatorsFile(name) {
  try {
    const response = await fetch(name, { cache: "no-cache" });
    if (response.status === 404) return null;
    if (!response.ok) throw new Error(`status ${response.status}`);
    return await response.text();
  } catch (error) {
    throw new Stop("noDownload", `${name}: ${error.message}`);
  }
}
