/*
 * Runs the sound utilities against a temporary folder holding three small files, then checks that
 * the same files are listed, described from a database record, and turned into the text of an
 * enumeration. The files written first serve both the listing and the size check, so they must
 * stay in place until the record has been read.
 */
#include "platform/web_audio_utility.h"

#include <doctest/doctest.h>

#include <filesystem>

#include "engine/platform/files.h"
#include "platform/web_audio.h"
#include "testing/folder.h"

TEST_CASE("sound files are listed, described, and named for an enumeration") {
  using Web::Audio::Utility;
  TestFolder folder;
  CHECK(Utility::GetAudioFilesFrom(folder.Path + "/missing").empty());
  std::filesystem::create_directories(folder.Path + "/radio");
  for (const char* name : {"horn.WAV", "notes.txt", "radio/2 fast!.mp3"})
    REQUIRE(engine::WriteFile(folder.Path + "/" + name, std::string(1536, 'x')));
  CHECK(Utility::GetAudioFilesFrom(folder.Path + "/") == std::vector<std::string>{"horn.WAV", "radio/2 fast!.mp3"});

  // Forgetting comes before the new audio.json is added, so the record below works with this
  // folder as its storage path.
  Web::Audio::WebAudioDataBase::Forget();
  engine::content.AddFile(
      "audio.json",
      fmt::format(R"({{ "WebAudioData": {{ "WebAudioDataBase": null, "localStoragePath": "{}" }} }})", folder.Path));
  Web::Audio::WebAudioClipData data("fast", "radio\\2 fast!.mp3", false);
  CHECK(data.FileName + " " + data.FileExtension + " " + data.FileSizeFormated() == "2 fast!.mp3 .mp3 1.5KB");
  engine::content.Clear();

  CHECK(Utility::CleanEnumName("2 fast!") == "_2fast");
  // The replacements run one after another: the hyphen becomes a space, then both spaces become
  // underscores, and the brackets and the letter outside ASCII drop out.
  CHECK(Utility::CleanEnumName("car-horn (ё)", {{'-', ' '}, {' ', '_'}}) == "car_horn_");
  CHECK(Utility::CleanEnumName("class") == "_class");
  CHECK(
      Utility::CreateEnumFromStrings({"a", "b"}, "Clips") ==
      "//Automatically generated\n//Do not use as fields in the inspector\npublic enum Clips\n{\n    a,\n    b,\n}\n");
}
