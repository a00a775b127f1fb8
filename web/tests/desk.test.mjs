import assert from "node:assert/strict";
import fs from "node:fs";
import test from "node:test";
import { DESK, MARKET_FIELD, pageTest, root, until } from "./harness.mjs";

const MEGABYTE = 1 << 20;
const FRENCH = { KeyA: "q", KeyD: "d", KeyE: "e", KeyM: ",", KeyQ: "a", KeyS: "s", KeyW: "z", KeyZ: "w" };

pageTest("at a desk: a drive by keys, with sound, a locked pointer and a window that changes", async (open) => {
  const browser = await open("desk", DESK);
  await browser.context.addInitScript((letters) => {
    const getLayoutMap = async () => new Map(Object.entries(letters));
    Object.defineProperty(Navigator.prototype, "keyboard", { get: () => ({ getLayoutMap }) });
  }, FRENCH);
  const tab = await browser.tab();
  const { keyboard } = tab.page;
  await tab.where("buttonPlay");
  assert((await tab.picture("desk 1 garage")) > 200);
  await tab.press("buttonPlay", "garage_alone", "level_town");
  await tab.until("Z Q S D");
  await tab.car();

  await tab.play(MARKET_FIELD);
  await tab.page.setViewportSize({ width: 500, height: 600 }); // no reason to stop at a desk
  await keyboard.down("KeyW");
  await until("the car drives east", async () => (await tab.car()).x > 140);
  await tab.page.setViewportSize(DESK.viewport);
  await until("the engine is heard", async () => (await tab.loudness()) > 0.02);
  await keyboard.down("KeyD");
  await tab.play(MARKET_FIELD);
  await until("the car has turned right", async () => (await tab.car()).z < 241);
  await keyboard.up("KeyD");
  await keyboard.up("KeyW");
  assert((await tab.picture("desk 2 driving")) > 200);

  await tab.page.waitForFunction(() => document.pointerLockElement);
  await tab.page.evaluate(() => document.exitPointerLock()); // what the browser does with Escape
  await tab.until("SettingPanel");
  await tab.page.setViewportSize({ width: 1100, height: 480 });
  await tab.page.waitForFunction(() => game.width === 1100 && game.height === 480);
  await tab.picture("desk 3 settings");

  const [memory, workers] = await tab.page.evaluate(() => [kerbside.program.module.HEAPU8.length, kerbside.clips.workerMemory]);
  console.log(`Memory: ${Math.round(memory / MEGABYTE)} MB, a worker ${Math.round(workers / MEGABYTE)} MB`);
  assert(memory <= 320 * MEGABYTE);
});

test("the download stays within 7 MB", () => {
  const site = `${root}/build/web/site`;
  const build = `${site}/${fs.readdirSync(site).find((name) => name.startsWith("build-"))}`;
  assert(fs.readdirSync(build).reduce((sum, name) => sum + fs.statSync(`${build}/${name}`).size, 0) <= 7e6);
});
