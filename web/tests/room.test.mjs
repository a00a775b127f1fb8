import assert from "node:assert/strict";
import { DESK, IPHONE, MARKET_FIELD, PATIENCE, pageTest, until } from "./harness.mjs";

for (const [name, device] of Object.entries({ Chromium: DESK, WebKit: IPHONE })) pageTest(`${name}, behind the public proxy: a room with a native player, left after a minute out of sight`, async (open, site) => {
  const browser = await open("guest", device);
  const tab = await browser.tab(`${site.publicAddress}?server=example.org&steps=quit`);
  const host = site.nativePlayer(`until scenes/garage ${PATIENCE}; click buttonPlay 60; click garage_together 60; click createButton 60
    until scenes/town ${PATIENCE}; car 60; ${MARKET_FIELD}; meet ${3 * PATIENCE}; near ${PATIENCE}; car; part ${3 * PATIENCE}; quit`);
  try {
    await tab.press("buttonPlay", "garage_together");
    await tab.until("1/10");
    await tab.press("buttonQuickPlay");
    await tab.play(`meet ${PATIENCE}; go 117 247 90; near ${PATIENCE}`);
    await until("the native player sees the page's car beside his", () => host.output.split("Car: ").length > 2);
    await tab.picture(`${name} in a room with a native player`);

    await tab.setHidden(true);
    await tab.setHidden(false, 30);
    await tab.play("wait 0.5; near");
    await tab.setHidden(true);
    await tab.setHidden(false, 61); // with no frame in between, as on a phone
    await tab.until("key_technical_issue");
    assert.deepEqual(await host.ended, [0, null]);
  } finally {
    await host.end();
  }
});
