import assert from "node:assert/strict";
import { DESK, pageTest, until } from "./harness.mjs";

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
  assert.deepEqual([await first.profile(), await second.profile()], [1, 2]);
});
