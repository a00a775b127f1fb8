import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { DESK, pageTest, until } from "./harness.mjs";

const says = (tab, words) => tab.page.locator("#message", { hasText: words }).waitFor();

// A glance at another app, for which a phone takes the picture away. The page must not start anew before it is seen again.
async function glanceElsewhere(tab) {
  await tab.setHidden(true);
  await tab.page.evaluate(() => new Promise((resolve) => {
    navigation.onnavigate = () => sessionStorage.setItem("unseen", document.hidden);
    game.addEventListener("webglcontextlost", resolve);
    game.getContext("webgl2").getExtension("WEBGL_lose_context").loseContext();
  }));
  await Promise.all([tab.page.waitForEvent("load"), tab.setHidden(false)]);
  assert.equal(await tab.page.evaluate(() => sessionStorage.getItem("unseen")), "false");
}

pageTest("the page reports failures, and lost sounds and a lost picture come back", async (open, site) => {
  const blind = await (await open("blind", DESK, "--disable-webgl2")).tab();
  await says(blind, "WebGL 2");
  await blind.picture("trouble 1 no WebGL");
  await blind.page.route("**/main.js", (route) => route.fulfill({ contentType: "text/javascript", body: "class { #unheard() {} of" }));
  await blind.page.reload();
  await blind.page.locator("#loading", { hasText: "too old" }).waitFor();
  await blind.page.route("**/words.js", (route) => route.abort());
  await blind.page.unroute("**/main.js");
  await blind.page.reload();
  await blind.page.locator("#loading", { hasText: "Check your connection" }).waitFor();
  blind.errors = [];

  const browser = await open("unlucky", { ...DESK, viewport: null }, "--force-device-scale-factor=1.25", "--window-size=960,680");
  await browser.context.route("**/files.pack", () => {}, { times: 1 }); // never answers
  const stalled = await browser.tab();
  await says(stalled, "Check your connection");
  await stalled.picture("trouble 2 a download that stalls");
  await stalled.page.locator("#message button").click();
  await stalled.where("buttonPlay");

  // A tab that had the game sleeps too deeply to let go of it. A tab that has given up waiting for it doesn't block
  // others.
  await stalled.page.goto(`${site.address}licences.txt`);
  await stalled.page.evaluate(() => new Promise((resolve) => ((window.request = indexedDB.open("kerbside/profile1")).onsuccess = () => resolve())));
  const late = await browser.tab();
  await says(late, "another tab");
  await stalled.page.close();

  let offline = true;
  await browser.context.route("**/sound_maker.js", (route) => (offline ? route.abort() : route.continue()));
  await browser.context.addInitScript(() => {
    let crashes = 1; // for each page
    window.Worker = class extends Worker {
      postMessage(data) {
        if (data.plan && crashes-- > 0) setTimeout(() => this.dispatchEvent(new ErrorEvent("error", { message: "a crash" })));
        else super.postMessage(data);
      }
    };
  });
  const tab = await browser.tab();
  await tab.where("buttonPlay");
  assert.equal(await tab.profile(), 1);
  await late.page.close();
  offline = false;
  await until("the game is heard", async () => {
    await tab.page.mouse.click(1, 1);
    return (await tab.loudness()) > 0.01;
  });
  await tab.page.evaluate(() => (game.style.height = "400.45px")); // 501 pixels of the screen, though 400 points would be 500
  await tab.page.waitForFunction(() => game.height === 501);
  await tab.page.evaluate(() => (game.style.height = ""));

  // A glance elsewhere costs nothing. A quality that is too much for this device is lowered, or the player would never
  // get in again.
  await tab.press("buttonSettings", "settings_quality", "buttonIncrease");
  await glanceElsewhere(tab);
  await tab.press("buttonSettings", "settings_quality");
  await tab.until("settings_quality_3");
  await tab.setHidden(true);
  await tab.setHidden(false);
  const reloaded = tab.page.waitForEvent("load");
  await tab.page.evaluate(() => game.getContext("webgl2").getExtension("WEBGL_lose_context").loseContext());
  await reloaded;
  await tab.press("buttonSettings", "settings_quality");
  await tab.until("settings_quality_2");
  await tab.press("textButtonClose");
  assert.equal(await tab.profile(), 1);
  assert((await tab.picture("trouble 2 picture is back")) > 200);

  execFileSync("pkill", ["-KILL", "-P", site.serve.process.pid, "kerbside-server"]);
  await site.serve.says("starts again");

  // The site is updated while somebody plays.
  const isLook = (url) => url.pathname === "/";
  await browser.context.route(isLook, (route) => (route.request().resourceType() === "fetch" ? route.fulfill({ body: '<script src="build-0/main.js">' }) : route.continue()));
  await tab.page.reload();
  await tab.until("*new version of the game");
  await tab.picture("trouble 3 new version");
  await browser.context.unroute(isLook);
  const updated = tab.page.waitForEvent("load");
  const { x, y } = await tab.where("key_ok");
  await tab.page.mouse.click(x, y); // and the page goes at once
  await updated;
  await tab.where("buttonPlay");

  // The device is full.
  await tab.page.evaluate(() => (IDBObjectStore.prototype.put = () => { throw new DOMException("", "QuotaExceededError"); }));
  await tab.press("buttonSettings", "buttonIncrease", "textButtonClose");
  await tab.until("key_progress_cant_be_written");
  // The game may also have asked for the time while its server was gone.
  const expected = /didn't store the saves|no answer from|ERR_CONNECTION_REFUSED/;
  assert.deepEqual(tab.errors.splice(0).filter((error) => !expected.test(error)), []);

  site.configure({ steps: "draw off", "http-port": site.port + 6 }); // the port for the chat's reports is not for pages
  await tab.page.reload();
  await tab.where("key_retry");
  await tab.play("wait 0.5");
  await tab.picture("trouble 4 no server");
  assert(tab.errors.some((error) => error.includes("CORS")));

  // After its graphics process has crashed, Chrome refuses a new picture for a while.
  await tab.page.addInitScript(() => (HTMLCanvasElement.prototype.getContext = () => null));
  await glanceElsewhere(tab);
  await says(tab, "taking the picture away");
  tab.errors = [];
  await tab.page.close();

  site.configure({ "service-key": "" });
  await says(await browser.tab(), "isn't set up");
});
