#include "server/data/server_save_system.h"

#include <atomic>
#include <mutex>

#include "engine/platform/files.h"
#include "engine/types/document.h"

namespace Network::Server::Saves {

struct PrefvaultServerSaveProvider::File {
  std::string Path;
  std::mutex Writing;
  std::atomic<uint64_t> Version{0};

  void Write(uint64_t version, const std::string& text) {  // on any thread; an older text never replaces a newer one
    std::lock_guard writing(Writing);
    if (version <= Version) return;
    if (Path.empty() || engine::WriteFile(Path, text)) Version = version;
  }
};

PrefvaultServerSaveProvider::PrefvaultServerSaveProvider(const std::string& file, std::string& fault)
    : m_File(std::make_shared<File>(file)) {
  std::string text;
  if (file.empty()) return;
  const engine::FileState state = engine::ReadFile(file, text);
  if (state == engine::FileState::Unreadable)
    fault = file + " can't be read; it has to belong to the user who runs the server (chown).";
  if (state == engine::FileState::Read && !engine::Load(m_Values, text, engine::PlainFormat, file))
    engine::SetFileAside(file);
}

PrefvaultServerSaveProvider::~PrefvaultServerSaveProvider() {
  EndLife();
  ForceSave();
}

void PrefvaultServerSaveProvider::SetText(const std::string& key, const std::string& text) {
  m_Values[key] = text;
  Changed();
}
void PrefvaultServerSaveProvider::DeleteKey(const std::string& key) {
  if (m_Values.erase(key)) Changed();
}
void PrefvaultServerSaveProvider::ClearAllSaves() {
  m_Values.clear();
  Changed();
}
void PrefvaultServerSaveProvider::ForceSave() { m_File->Write(m_Version, Text()); }

bool PrefvaultServerSaveProvider::IsWritten() const { return m_File->Version == m_Version; }

std::string PrefvaultServerSaveProvider::Text() const {
  return engine::Save(m_Values, {.Omit = engine::Omit::Nothing, .Indented = true});
}

void PrefvaultServerSaveProvider::Changed() {
  ++m_Version;
  if (!std::exchange(m_IsWriting, true)) WriteChanges().Detach();
}

// All changes of one frame are stored together, and no room waits for the disk.
engine::Task<void> PrefvaultServerSaveProvider::WriteChanges() {
  while (m_File->Version < m_Version) {
    co_await engine::EndOfFrame();
    const uint64_t version = m_Version;
    auto write = [file = m_File, version, text = Text()] { file->Write(version, text); };
    co_await engine::Background(std::move(write));
    if (m_File->Version < version) co_await engine::Delay(1, engine::Clock::Real);  // the disk may be full
  }
  m_IsWriting = false;
}

}  // namespace Network::Server::Saves
