import assert from "node:assert/strict";
import { FIREFOX, MARKET_FIELD, pageTest, until } from "./harness.mjs";

const START = 5000000;

pageTest("in Firefox: a car is bought, driven, and still there after a reload", async (open, site) => {
  site.configureRemotely({ player_starting_money: START });
  const tab = await (await open("", FIREFOX)).tab();
  await tab.press("buttonNextVehicle");
  await tab.until("buttonBuyContent");
  assert((await tab.picture("firefox 1 garage")) > 200);
  await tab.play("wait 1");
  await tab.press("buttonPlay");
  const left = await until("it is paid", async () => (await tab.money()) < START && tab.money());
  await tab.press("buttonTake", "buttonPlay", "garage_alone", "level_town");
  await tab.car();

  await tab.play(MARKET_FIELD);
  await tab.page.keyboard.down("KeyW");
  await until("the car drives east", async () => (await tab.car()).x > 140);
  await tab.page.keyboard.up("KeyW");
  assert((await tab.picture("firefox 2 driving")) > 200);

  await tab.page.reload();
  await tab.until("scenes/garage");
  assert((await tab.money()) >= left && (await tab.money()) < START);
});
