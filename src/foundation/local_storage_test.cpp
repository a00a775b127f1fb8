/*
 * Follows one key, "k", through each kind of value, so every setter overwrites what the one before
 * it left. Then it covers refused input, a damaged entry and deletion. The cipher key has to be
 * set first, since the expected text in the preferences depends on it.
 */
#include "foundation/local_storage.h"

#include <doctest/doctest.h>

#include "engine/core/log.h"
#include "engine/platform/preferences.h"
#include "foundation/json_packer.h"

using Vandor::Data::LocalStoragePrefvault;

TEST_CASE("enciphered values in the preferences") {
  Kelto::Utils::XXTEA::SetKey("fourteen-chars");
  LocalStoragePrefvault::SetInt("k", 42);
  CHECK(engine::preferences.GetString("k") == "ozyZfLRw1Lg=");
  CHECK(LocalStoragePrefvault::GetInt("k") == 42);
  LocalStoragePrefvault::SetLong("k", 5'000'000'000);
  CHECK(LocalStoragePrefvault::GetLong("k") == 5'000'000'000);
  // 5000000000 is beyond the range of an int, so the default comes back.
  CHECK(LocalStoragePrefvault::GetInt("k", 7) == 7);
  LocalStoragePrefvault::SetFloat("k", 1.f / 3);
  CHECK(LocalStoragePrefvault::GetString("k") == "0.3333333");
  // The entry holds "0.3333333", which isn't "1"; the default of true plays no part because the
  // key exists.
  CHECK_FALSE(LocalStoragePrefvault::GetBool("k", true));
  CHECK(LocalStoragePrefvault::GetBool("absent", true));
  CHECK(LocalStoragePrefvault::GetString("absent", "else") == "else");
  LocalStoragePrefvault::SetDateTime("k", {2024, 3, 5, 7, 8, 9, 750});
  // The date format keeps whole seconds, so the 750 milliseconds are gone.
  CHECK(LocalStoragePrefvault::GetDateTime("k") == engine::DateTime{2024, 3, 5, 7, 8, 9});

  CHECK_THROWS(LocalStoragePrefvault::SetString("k", ""));
  CHECK_THROWS(LocalStoragePrefvault::HasKey(""));
  LocalStoragePrefvault::ClearAll();
  CHECK(LocalStoragePrefvault::HasKey("k"));
  engine::LogCapture log;
  // Written past the cipher, so it can't be unpacked; GetInt then sees an empty text and falls
  // back to 3.
  engine::preferences.SetString("k", "damaged");
  CHECK(LocalStoragePrefvault::GetInt("k", 3) == 3);
  LocalStoragePrefvault::DeleteKey("k");
  CHECK_FALSE(LocalStoragePrefvault::HasKey("k"));
}
