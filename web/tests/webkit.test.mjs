import assert from "node:assert/strict";
import { IPHONE, MARKET_FIELD, PATIENCE, pageTest, until } from "./harness.mjs";

pageTest("in WebKit, by touch: a name, a drive with sound, and progress that outlasts a reload", async (open, site) => {
  const tab = await (await open("", IPHONE)).tab(site.publicAddress);
  await tab.press("buttonSettings", "buttonIncrease", "textButtonClose"); // all sounds, from 50 to 60
  await tab.press("buttonPlay", "garage_together", "nicknameInputField");
  await tab.page.keyboard.type("Zoë");
  assert.equal(await tab.page.evaluate(() => document.querySelector("#field input").value), "Zoë");
  await tab.picture("webkit 1 typing");
  await tab.page.evaluate(() => document.querySelector("#field [type=submit]").click());
  await tab.press("createButton");
  await tab.until("scenes/town");

  await tab.play(MARKET_FIELD);
  await tab.fingerDown("gas");
  await until("the car drives east", async () => (await tab.car()).x > 135);
  await until("the game is heard", async () => (await tab.loudness()) > 0.01);
  await tab.fingersUp();
  assert((await tab.picture("webkit 2 driving")) > 200);
  await tab.page.evaluate(() => kerbside.storage.written);

  await tab.page.reload();
  await tab.until("Zoë");
  await tab.play(`recover ${PATIENCE}`); // from the daily reward, which opens by itself after the first drive
  await tab.press("buttonSettings");
  await tab.until("60");
});
