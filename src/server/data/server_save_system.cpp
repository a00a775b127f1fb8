#include "server/data/server_save_system.h"

#include "engine/loop/task.h"

namespace Network::Server::Saves {

void PrefvaultServerSaveProvider::SetText(const std::string& key, const std::string& text) {
  engine::preferences.SetString(key, text);
  Changed();
}
void PrefvaultServerSaveProvider::DeleteKey(const std::string& key) {
  engine::preferences.Delete(key);
  Changed();
}
void PrefvaultServerSaveProvider::ClearAllSaves() {
  engine::preferences.DeleteAll();
  Changed();
}

// A killed server must not lose what it accepted, and a busy one must not write a file for each of many changes.
void PrefvaultServerSaveProvider::Changed() {
  if (std::exchange(s_Saving, true)) return;
  auto save = []() -> engine::Task<void> {
    co_await engine::EndOfFrame();
    s_Saving = false;
    engine::preferences.Save();
  };
  save().Detach();
}

}  // namespace Network::Server::Saves
