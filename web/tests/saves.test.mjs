import assert from "node:assert/strict";
import { DESK, PATIENCE, pageTest, until } from "./harness.mjs";

const START = 5000000;

// Tells what money is left.
async function buyNextCar(tab) {
  await tab.press("buttonNextVehicle");
  await tab.until("buttonBuyContent");
  assert.equal(await tab.money(), START);
  await tab.play("wait 1"); // the game ignores a press right after the price has appeared
  await tab.press("buttonPlay");
  return until("it is paid", async () => (await tab.money()) < START && tab.money());
}

async function moneyAtStart(tab) {
  await tab.until("scenes/garage");
  return tab.money();
}

// Crashes the game as the browser's engine does when it breaks the code. The browser refuses the last save at first.
function crash(tab) {
  return tab.page.evaluate(() => {
    const { storage, program: { module } } = kerbside, { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = () => {
      IDBObjectStore.prototype.put = put;
      throw new DOMException("", "UnknownError");
    };
    module.FS.writeFile(`${storage.folder}/last`, "");
    storage.keep(`${storage.folder}/last`);
    module._PageFrame = () => { throw new Error("a crash"); };
  });
}

pageTest("purchases outlast a killed browser, a crash and a closed tab, and a second tab is a second player", async (open, site) => {
  site.configureRemotely({ player_starting_money: START });
  const killed = await open("buyer", DESK);
  const guest = await killed.tab();
  const left = await buyNextCar(guest);
  await guest.play("wait 2; wait 0.1; wait 0.1"); // the game looks for changes once a second, and writes a frame later
  await guest.page.evaluate(() => kerbside.storage.written);
  await guest.picture("saves 1 bought");
  await killed.kill();

  const browser = await open("buyer", DESK);
  const first = await browser.tab();
  assert.equal(await moneyAtStart(first), left);
  await first.picture("saves 2 after the kill");

  await Promise.all([first.page.waitForEvent("load"), crash(first)]);
  assert.equal(await moneyAtStart(first), left);
  assert(await first.page.evaluate(() => kerbside.program.module.FS.analyzePath(`${kerbside.storage.folder}/last`).exists));
  await first.page.evaluate(() => sessionStorage.setItem("kerbside/lost", Date.now())); // a slow start may have taken minutes
  await crash(first);
  await first.page.locator("#message", { hasText: "has stopped" }).waitFor(); // or it could go on like this for ever
  await first.picture("saves 3 after two crashes");
  await Promise.all([first.page.waitForEvent("load"), first.page.locator("#message button").click()]);
  assert.equal(await moneyAtStart(first), left);
  assert.deepEqual(first.errors.splice(0).filter((error) => !/a crash|didn't store/.test(error)), []);

  const second = await browser.tab();
  await second.until("key_second_player"); // or he would miss his car
  assert.equal(await moneyAtStart(second), START);
  assert.deepEqual([await first.profile(), await second.profile()], [1, 2]);

  // He signs in, which only works if the server accepts the page's signature, and leaves the moment he has paid.
  await second.press("buttonSignIn");
  await second.press("garage_save_there");
  await until("his garage is ready again", () => /isGuest: False.*Start: garage/s.test(second.lines.join()));
  const rest = await buyNextCar(second);
  await second.checkFiles();
  await second.page.close({ runBeforeUnload: true });
  await until("the tab is closed", () => second.page.isClosed());
  const again = await browser.tab();
  assert.equal(await moneyAtStart(again), rest);
  assert.equal(await again.profile(), 2);
});

pageTest("a page that is newer than its chat server still knows its player", async (open, site) => {
  await until("it isn't nearly midnight UTC, when the week's cup may end", () => Date.now() % 86400000 < 86400000 - 120000);
  site.configureRemotely({ player_starting_crystals: 2000 });
  const browser = await open("ann", DESK);
  const founder = await browser.tab();
  await founder.until("scenes/garage");
  await founder.play(`recover 60; click buttonName; until EditUserDialog; type Ann; gone EditUserDialog 30
    click buttonClan; click key_create_gang; until inputName; touch inputName 0.1; type Night shift; touch inputTag 0.1
    type APEX; touch inputDescription 0.1; type We drive.; click buttonCreate; until buttonRequests 60; hold Escape 0.1
    click buttonChat`);
  const friend = site.nativePlayer(`until scenes/garage ${PATIENCE}; recover 60; click buttonName; until EditUserDialog; type Bob
    gone EditUserDialog 30; click buttonChat; type anybody there; click chat_navigation_private; click accept ${PATIENCE}; quit`);
  try {
    await founder.play(`click *anybody there ${PATIENCE}; wait 1; click chat_add_to_friend; until *Friend request sent 30
      click chat_navigation_private; until Bob ${PATIENCE}; click closeChat`);
  } finally {
    await friend.end();
  }
  await founder.play(`click buttonPlay; click Alone in the city; click level_town; until scenes/town ${PATIENCE}; recover 90
    go 125 244 90; hold W 7; click buttonPause; click buttonGarage; until scenes/garage ${PATIENCE}; recover 60; facts 60; wait 2`);
  await founder.page.evaluate(() => kerbside.storage.written);
  await founder.page.close();

  // A chat of an earlier version ignores "question=" in the address, by which the game checks which chat it is.
  await browser.context.addInitScript(() => {
    window.WebSocket = class extends WebSocket {
      constructor(address, ...more) {
        super(address.replace("question=", "unknown="), ...more);
      }
    };
  });
  const ahead = await browser.tab();
  await ahead.until("scenes/garage");
  await ahead.play(`recover 60; until APEX 30; until Ann 30; click buttonChat; click chat_navigation_private; until Bob 30
    click closeChat; facts 60`);
  const driven = (tab) => tab.lines.find((line) => line.startsWith("Distance: "));
  assert.notEqual(driven(founder), "Distance: 0"); // in the week's cup
  assert.equal(driven(ahead), driven(founder));
  await ahead.picture("saves 4 ahead of its chat");
});
