/*
 * Runs the downloader against a local server that counts its requests. Four downloads are queued
 * at once, frames are run until the results are in, and the counts then show what was fetched,
 * skipped, failed and kept.
 */
#include "foundation/ui/downloads.h"

#include <doctest/doctest.h>

#include <chrono>
#include <thread>

#include "engine/core/log.h"
#include "engine/net/http_server.h"

using namespace engine;
using Drav::Dowloader;
using Drav::DownloadHandle;

TEST_CASE("pictures are downloaded one after the other, once, and kept") {
  LogCapture log;
  std::atomic<int> asked = 0;
  std::string error;
  auto server = HttpServer::Start(
      {.LoopbackOnly = true}, [](const HttpHead&) { return std::nullopt; },
      [&](const HttpHead& head, std::string) {
        ++asked;
        Image image(3, 2);
        // The paths cover three outcomes: /flag is a real picture 3 wide, /gone fails by its
        // status, and /text succeeds but its body can't be decoded.
        return head.Path == "/flag" ? HttpReply{200, EncodePng(image)}
                                    : HttpReply{head.Path == "/gone" ? 404 : 200, "?"};
      },
      error);
  REQUIRE_MESSAGE(server, error);
  std::string site = "http://127.0.0.1:" + std::to_string(server->Port());

  std::shared_ptr<DownloadHandle> handles[4];
  int width = 0, errors = 0;
  CHECK(!Dowloader::Download("", handles[0]));
  CHECK(!handles[0]);
  const char* paths[] = {"/flag", "/flag", "/gone", "/text"};
  for (int i = 0; i < 4; ++i) {
    CHECK(Dowloader::Download(site + paths[i], handles[i]));
    handles[i]->OnDowload.Add([&](const Shared<Texture>& texture) { width += texture->Width(); });
    handles[i]->OnError.Add([&] { ++errors; });
  }
  // Ends once both errors and the picture are in. The limit of 3000 rounds, each sleeping at least
  // 1 ms, keeps a lost answer from hanging the test.
  for (int i = 0; i < 3000 && (errors < 2 || width == 0); ++i) {
    world.Frame(0.01);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  CHECK(errors == 2);
  CHECK(width == 3);  // the second request of a picture that came meanwhile is dropped
  // Four downloads make three requests, as the second /flag finds its key in the cache.
  CHECK(asked == 3);
  CHECK(Dowloader::GetFromCache(site + "/flag"));
  CHECK(!Dowloader::GetFromCache("flag"));
  world.Quit();
}
