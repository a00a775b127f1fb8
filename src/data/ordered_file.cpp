#include "data/ordered_file.h"

#include "engine/core/log.h"
#include "engine/platform/files.h"
#include "foundation/json_packer.h"

namespace Drav::Data {

using Kelto::Utils::XXTEA;

OrderedFile::OrderedFile(std::string path) : m_Path(std::move(path)), m_Key(XXTEA::Key()) {}

bool OrderedFile::Write(uint64_t number, const std::function<std::string()>& content) {
  std::lock_guard lock(m_Mutex);
  if (m_Newest >= number) return true;
  if (m_Closed || !XXTEA::KeepKey() || !engine::WriteFile(m_Path, XXTEA::Encrypt(content(), m_Key))) return false;
  m_Newest = number;
  return true;
}

void OrderedFile::Delete(uint64_t number) {
  std::lock_guard lock(m_Mutex);
  if (m_Newest >= number || m_Closed) return;
  if (engine::DeleteFile(m_Path)) m_Newest = number;
}

void OrderedFile::Close() {
  std::lock_guard lock(m_Mutex);
  m_Closed = true;
}

bool OrderedFile::Read(std::string& content) {
  engine::FileState state = engine::ReadFile(m_Path, content);
  if (state == engine::FileState::Missing) return false;
  if (state == engine::FileState::Read) try {
      content = XXTEA::Decrypt(content, m_Key);
      return true;
    } catch (const std::exception& error) {
      SetAside(error.what());
      return false;
    }
  SetAside("it can't be read");
  return false;
}

void OrderedFile::SetAside(const std::string& why) {
  m_Aside = engine::SetFileAside(m_Path);
  if (m_Aside.empty()) Close();  // better no new save than the old one lost
  engine::LogError("{} is damaged: {}; {}", m_Path, why,
                   m_Aside.empty() ? "nothing is saved there now" : "kept as " + m_Aside);
}

}  // namespace Drav::Data
