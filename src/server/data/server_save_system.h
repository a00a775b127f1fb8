#pragma once
// The server's own values that outlive a restart and belong to no player. Main thread only.
#include <map>
#include <memory>

#include "engine/loop/task.h"
#include "records/text_form.h"

namespace Network::Server::Saves {

class IServerSaveProvider {
 public:
  virtual ~IServerSaveProvider() = default;
  virtual int32_t GetInt(const std::string& key, int32_t defaultValue) const = 0;
  virtual void SetInt(const std::string& key, int32_t value) = 0;
  virtual int64_t GetLong(const std::string& key, int64_t defaultValue) const = 0;
  virtual void SetLong(const std::string& key, int64_t value) = 0;
  virtual float GetFloat(const std::string& key, float defaultValue) const = 0;
  virtual void SetFloat(const std::string& key, float value) = 0;
  virtual std::string GetString(const std::string& key, const std::string& defaultValue) const = 0;
  virtual void SetString(const std::string& key, const std::string& value) = 0;
  virtual bool GetBool(const std::string& key, bool defaultValue) const = 0;
  virtual void SetBool(const std::string& key, bool value) = 0;
  virtual bool HasKey(const std::string& key) const = 0;
  virtual void DeleteKey(const std::string& key) = 0;
  virtual void ForceSave() = 0;        // else a change is written right after its frame, by another thread
  virtual bool IsWritten() const = 0;  // all that has changed
  virtual void ClearAllSaves() = 0;
};

class PrefvaultServerSaveProvider final : public IServerSaveProvider, public engine::Living {
 public:
  PrefvaultServerSaveProvider(const std::string& file, std::string& fault);  // "": nothing is stored
  ~PrefvaultServerSaveProvider() override;

  int32_t GetInt(const std::string& key, int32_t defaultValue) const override { return Get(key, defaultValue); }
  void SetInt(const std::string& key, int32_t value) override { Set(key, value); }
  int64_t GetLong(const std::string& key, int64_t defaultValue) const override { return Get(key, defaultValue); }
  void SetLong(const std::string& key, int64_t value) override { Set(key, value); }
  float GetFloat(const std::string& key, float defaultValue) const override { return Get(key, defaultValue); }
  void SetFloat(const std::string& key, float value) override { Set(key, value); }
  std::string GetString(const std::string& key, const std::string& defaultValue) const override {
    return Get(key, defaultValue);
  }
  void SetString(const std::string& key, const std::string& value) override { Set(key, value); }
  bool GetBool(const std::string& key, bool defaultValue) const override { return Get(key, defaultValue); }
  void SetBool(const std::string& key, bool value) override { Set(key, value); }
  bool HasKey(const std::string& key) const override { return m_Values.contains(key); }
  void DeleteKey(const std::string& key) override;
  void ForceSave() override;
  bool IsWritten() const override;
  void ClearAllSaves() override;

 private:
  using TypeMapper = Common::Data::TypeMapper;
  template <class T> T Get(const std::string& key, const T& defaultValue) const {
    auto found = m_Values.find(key);
    return found == m_Values.end() ? defaultValue : TypeMapper::FromString<T>(found->second, defaultValue);
  }
  template <class T> void Set(const std::string& key, const T& value) { SetText(key, TypeMapper::ToString<T>(value)); }
  void SetText(const std::string& key, const std::string& text);
  void Changed();
  engine::Task<void> WriteChanges();
  std::string Text() const;

  struct File;
  std::shared_ptr<File> m_File;
  std::map<std::string, std::string> m_Values;
  uint64_t m_Version = 0;  // grows with each change
  bool m_IsWriting = false;
};

class ServerSaveSystem {
 public:
  static bool IsInitialized() { return Current != nullptr; }
  static std::string InitializeAsync(const std::string& file) {  // what prevents it, or ""
    std::string fault;
    Current.reset();
    Current = std::make_unique<PrefvaultServerSaveProvider>(file, fault);
    return fault;
  }
  static inline std::unique_ptr<IServerSaveProvider> Current;
};

}  // namespace Network::Server::Saves
