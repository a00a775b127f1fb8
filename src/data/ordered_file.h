#pragma once
// An enciphered file that several threads write. Each write has a number, and an older one never replaces a newer one.
#include <atomic>
#include <functional>
#include <mutex>
#include <string>

namespace Drav::Data {

class OrderedFile {
 public:
  explicit OrderedFile(std::string path);

  const std::string& Path() const { return m_Path; }
  uint64_t Newest() const { return m_Newest; }  // the number of the last write that succeeded

  // From any thread. False when it couldn't be written: the file is as it was, and a later call tries again.
  bool Write(uint64_t number, const std::function<std::string()>& content);
  void Delete(uint64_t number);
  void Close();  // nothing is written any more

  // False when there is none. An unreadable one is logged and moved aside, so that nothing is written over it.
  bool Read(std::string& content);
  // For a file that could be read but makes no sense.
  void SetAside(const std::string& why);
  const std::string& Aside() const { return m_Aside; }  // where the damaged file lies now; "" without one

 private:
  std::string m_Path, m_Key, m_Aside;
  std::mutex m_Mutex;
  std::atomic<uint64_t> m_Newest = 0;
  bool m_Closed = false;
};

}  // namespace Drav::Data
