// Players play the built page in Chromium against the built servers. What they saw is left in build/pictures/page.
import assert from "node:assert/strict";
import fs from "node:fs";
import test from "node:test";
import { Browser, DESK, PATIENCE, PHONE, Site, root, until } from "./harness.mjs";

const MEGABYTE = 1 << 20;
const MARKET_FIELD = "go 125 244 90"; // no traffic comes there; the car heads east, along a free aisle

// A test with a site and browsers of its own, in which nothing may write an error to the console.
function pageTest(name, play) {
  test(name, { skip: !name.includes(process.env.KERBSIDE_TEST_CASE ?? "") }, async () => {
    const site = new Site();
    const browsers = [];
    const open = async (...how) => browsers[browsers.push(await Browser.open(site, ...how)) - 1];
    try {
      await site.start();
      await play(open, site);
      assert.deepEqual(browsers.flatMap((browser) => browser.tabs).flatMap((tab) => tab.errors), []);
    } finally {
      for (const browser of browsers) await browser.close();
      await site.end();
    }
  });
}

async function intoTown(tab) {
  await tab.press("buttonPlay", "garage_alone", '"Level 1"');
  await tab.until("scenes/town");
  await tab.car();
}

const says = (tab, words) => tab.page.locator("#message", { hasText: words }).waitFor();
const profileOf = (tab) => tab.page.evaluate(() => kerbside.storage.profile);

pageTest("at a desk: a drive by keys, with sound, a locked pointer and a window that changes", async (open) => {
  const tab = await (await open("desk", DESK)).tab();
  const { keyboard } = tab.page;
  await tab.where("buttonPlay");
  assert((await tab.picture("desk 1 garage")) > 200);
  await intoTown(tab);

  await tab.play(MARKET_FIELD);
  await keyboard.down("KeyW");
  await until("the car drives east", async () => (await tab.car()).x > 140);
  await until("the engine is heard", async () => (await tab.loudness()) > 0.02);
  await keyboard.down("KeyD");
  await until("the car has turned right", async () => Math.abs((await tab.car()).heading) > 120);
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

pageTest("on a phone: a name through the page's field, and a drive by two fingers", async (open) => {
  const tab = await (await open("phone", PHONE)).tab();
  await tab.where("buttonPlay");
  await tab.picture("phone 1 garage");
  await tab.press("buttonPlay", "garage_together", "nicknameInputField");
  await tab.page.waitForFunction(() => document.fullscreenElement);
  const field = tab.page.locator("#field input:focus");
  await field.clear();
  await tab.page.keyboard.type("Жёлтый ёж");
  await tab.picture("phone 2 typing");
  await tab.page.locator("#field [type=submit]").tap();
  await field.waitFor({ state: "detached" });
  await tab.press("createButton");
  await tab.until("scenes/town");
  await tab.car();

  await tab.play(MARKET_FIELD);
  await tab.fingerDown("gas");
  await until("the car drives east", async () => (await tab.car()).x > 135);
  await tab.fingerDown("left");
  await until("the car has turned left", async () => Math.abs((await tab.car()).heading) < 45);
  assert((await tab.picture("phone 3 driving")) > 200);
  assert((await tab.car()).speed > 3);
  await tab.fingersUp();

  await tab.press("buttonToggle", "buttonMute");
  await until("the radio plays", () => tab.page.evaluate(() => kerbside.voices.lengths.some((seconds) => seconds > 20)));
});

pageTest("a purchase outlasts a killed browser, and a second tab is a second player", async (open, site) => {
  const START = 5000000;
  site.configureRemotely({ player_starting_money: START });
  const killed = await open("buyer", DESK);
  const buyer = await killed.tab();
  await buyer.press("buttonNextVehicle");
  assert.equal(await buyer.money(), START);
  await buyer.until("buttonBuyContent");
  await buyer.press("buttonPlay");
  const left = await until("it is paid", async () => (await buyer.money()) < START && buyer.money());
  await buyer.play("wait 2"); // the game looks for changes once a second
  await buyer.page.evaluate(() => kerbside.storage.written);
  await buyer.picture("purchase 1 bought");
  await killed.kill();

  const browser = await open("buyer", DESK);
  const first = await browser.tab();
  await first.until("scenes/garage");
  assert.equal(await first.money(), left);
  await first.picture("purchase 2 after the kill");

  const second = await browser.tab();
  await second.until("scenes/garage");
  assert.equal(await second.money(), START);
  await first.page.reload();
  await first.until("scenes/garage");
  assert.deepEqual([await profileOf(first), await profileOf(second)], [1, 2]);
});

pageTest("behind the public proxy: a room with a native player, left after a minute out of sight", async (open, site) => {
  const browser = await open("guest", DESK);
  const tab = await browser.tab(`${site.publicAddress}?server=example.org&steps=quit`);
  const host = site.nativePlayer(`until scenes/garage ${PATIENCE}; click buttonPlay 60; click garage_together 60; click createButton 60
    until scenes/town ${PATIENCE}; car 60; ${MARKET_FIELD}; meet ${3 * PATIENCE}; near ${PATIENCE}; car; part ${3 * PATIENCE}; quit`);
  try {
    await tab.press("buttonPlay", "garage_together");
    await tab.until("1/10");
    await tab.press("buttonQuickPlay");
    await tab.play(`meet ${PATIENCE}; go 117 247 90; near ${PATIENCE}`);
    await until("the native player sees the page's car beside his", () => host.output.split("Car: ").length > 2);
    await tab.picture("room with a native player");

    await tab.setHidden(true);
    await tab.setHidden(false, 30);
    await tab.play("wait 0.5; near");
    await tab.setHidden(true);
    await tab.setHidden(false, 61); // with no frame in between, as on a phone
    assert.deepEqual(await host.ended, [0, null]);
  } finally {
    await host.end();
  }
});

pageTest("what goes wrong is said, and a lost picture comes back", async (open, site) => {
  const blind = await (await open("blind", DESK, "--disable-webgl2")).tab();
  await says(blind, "WebGL 2");
  await blind.picture("trouble 1 no WebGL");

  const browser = await open("unlucky", DESK);
  const tab = await browser.tab();
  await tab.where("buttonPlay");
  const reloaded = tab.page.waitForEvent("load");
  await tab.page.evaluate(() => game.getContext("webgl2").getExtension("WEBGL_lose_context").loseContext());
  await reloaded;
  await tab.where("buttonPlay");
  assert.equal(await profileOf(tab), 1);
  assert((await tab.picture("trouble 2 picture is back")) > 200);

  site.configure({ steps: "draw off", "http-port": site.port + 6 }); // the port for the chat's reports is not for pages
  await tab.page.reload();
  await tab.until("key_synchronization_error");
  await tab.picture("trouble 3 no server");
  assert(tab.errors.some((error) => error.includes("CORS")));
  tab.errors = [];
  await tab.page.close();

  site.configure({ "service-key": "" });
  await says(await browser.tab(), "isn't set up");
});

test("the download stays within 7 MB", () => {
  const site = `${root}/build/web/site`;
  const build = `${site}/${fs.readdirSync(site).find((name) => name.startsWith("build-"))}`;
  assert(fs.readdirSync(build).reduce((sum, name) => sum + fs.statSync(`${build}/${name}`).size, 0) <= 7e6);
});
