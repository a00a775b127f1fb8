import assert from "node:assert/strict";
import { IPHONE, MARKET_FIELD, PATIENCE, pageTest, until } from "./harness.mjs";

pageTest("in WebKit, by touch: a name and settings that outlast a reload, and a drive with sound", async (open, site) => {
  const tab = await (await open("", IPHONE)).tab(site.publicAddress);
  await tab.press("buttonSettings", "settings_quality", "buttonDecrease", "textButtonClose"); // from "Fast" to "Fastest"
  await tab.press("buttonPlay", "garage_together", "nicknameInputField");
  await tab.page.keyboard.type("Zoë");
  assert.equal(await tab.page.evaluate(() => document.querySelector("#field input").value), "Zoë");
  await tab.picture("webkit 1 typing");
  await tab.page.evaluate(() => document.querySelector("#field [type=submit]").click());
  await tab.play("wait 2; wait 0.1; wait 0.1"); // the game looks for changes once a second, and writes a frame later
  await tab.page.evaluate(() => kerbside.storage.written);

  await tab.page.reload();
  await tab.until("Zoë");
  await tab.press("buttonSettings", "settings_quality");
  await tab.until("settings_quality_0");
  await tab.press("textButtonClose", "buttonPlay", "garage_together", "createButton");
  await tab.until("scenes/town");

  await tab.play(MARKET_FIELD);
  await tab.fingerDown("gas");
  await until("the car drives east", async () => (await tab.car()).x > 135);
  await tab.page.mouse.click(400, 100); // on the sky, since touches made by script don't start the sound
  await until("the game is heard", async () => (await tab.loudness()) > 0.01);
  await tab.fingersUp();
  assert((await tab.picture("webkit 2 driving")) > 200);
});
