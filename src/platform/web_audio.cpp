#include "platform/web_audio.h"

#include <algorithm>
#include <filesystem>

#include "engine/text/format.h"
#include "platform/remote_config.h"

namespace Web::Audio {

constexpr float LowestPitch = 0.5f, HighestPitch = 4;

DESCRIBE(WebAudioClipData) {
  FIELDS(Id, Key, FileName, FileExtension, RelativePath, FileSize, Length, StreamingAssetsPath);
}
DESCRIBE(WebAudioDataBase) { FIELDS(LocalStoragePath, m_RemotePaths, m_AudioClips, m_AudioClipsFromStreamingAssets); }

static std::string JoinAudioPath(const std::string& root, const std::string& path) {
  std::string full = (std::filesystem::path(root) / path).string();
  std::replace(full.begin(), full.end(), '\\', '/');
  return full;
}
std::string WebAudioClipData::FullLocalPath() const {
  WebAudioDataBase* base = WebAudioDataBase::GetInstance();
  return base ? JoinAudioPath(StreamingAssetsPath ? "StreamingAssets" : base->LocalStoragePath, RelativePath) : "";
}
std::string WebAudioClipData::FullRemotePath() const {
  WebAudioDataBase* base = WebAudioDataBase::GetInstance();
  return base ? JoinAudioPath(StreamingAssetsPath ? "StreamingAssets" : base->RemoteStoragePath(), RelativePath) : "";
}
std::string WebAudioClipData::FileSizeFormated() const {
  constexpr const char* units[] = {"B", "KB", "MB", "GB", "TB"};
  double size = double(FileSize);
  int unit = 0;
  for (; size >= 1024 && unit < 4; size /= 1024) ++unit;
  return engine::FormatValue(size).Text("0.##") + units[unit];
}
std::string WebAudioClipData::ToString() const {
  return fmt::format("id: {}\nKey: {}\nFileName: {}\nFullLocalPath: {}\nFullRemotePath: {}\nFileSizeFormated: {}", Id,
                     Key, FileName, FullLocalPath(), FullRemotePath(), FileSizeFormated());
}

static std::unique_ptr<WebAudioDataBase> s_OwnDataBase;

WebAudioDataBase* WebAudioDataBase::GetInstance() {
  if (s_OwnDataBase) return s_OwnDataBase.get();
  if (engine::content.Has("WebAudioData")) return engine::content.Find<WebAudioDataBase>("WebAudioData");
  if (engine::audioClips.Empty()) return nullptr;
  s_OwnDataBase = std::make_unique<WebAudioDataBase>();
  s_OwnDataBase->m_RemotePaths = {""};
  for (engine::AudioClip* clip : engine::audioClips.All()) {
    WebAudioClipData data;
    data.Id = data.Key = data.FileName = data.RelativePath = clip->Name();
    data.Length = clip->Length();
    s_OwnDataBase->m_AudioClips.push_back(std::move(data));
  }
  return s_OwnDataBase.get();
}
void WebAudioDataBase::Forget() { s_OwnDataBase = nullptr; }

int WebAudioDataBase::IndexRemotePath() const {
  return std::min(std::max(Drav::RemoteConfig::Get("audio_variant", 0), 0), int(m_RemotePaths.size()) - 1);
}
std::string WebAudioDataBase::RemoteStoragePath() const {
  int index = IndexRemotePath();
  return index < 0 ? "NO_REMOTE_PATH" : m_RemotePaths[size_t(index)];
}
bool WebAudioDataBase::RemotePathsChanged() {
  int index = IndexRemotePath();
  return std::exchange(m_PreviousIndexRemotePath, index) != index;
}
const WebAudioClipData* WebAudioDataBase::GetClipDataById(const std::string& webAudioClipId) const {
  if (webAudioClipId.empty()) return nullptr;
  for (const auto* list : {&m_AudioClips, &m_AudioClipsFromStreamingAssets})
    for (const WebAudioClipData& data : *list)
      if (data.Id == webAudioClipId) return &data;
  return nullptr;
}

const WebAudioClipData* WebAudioClip::Data() const {
  WebAudioDataBase* base = WebAudioDataBase::GetInstance();
  return base ? base->GetClipDataById(id) : nullptr;
}
float WebAudioClip::length() const {
  const WebAudioClipData* data = Data();
  return data && data->Length >= 1 ? data->Length : 1;
}
bool WebAudioClip::Equals(const AudioClipWrapper& other) const {
  auto* clip = dynamic_cast<const WebAudioClip*>(&other);
  return clip && clip->id == id;
}

// ---- the source

DESCRIBE(WebAudioSource) {
  FIELDS(m_PlayOnAwake, m_Clip, m_Mute, m_Loop, m_Volume, m_Pitch, m_Is3d, m_isManual3d, m_MinDistance, m_MaxDistance,
         m_RolloffFactor, m_ConeOuterGain, m_PanningModel, m_DistanceModel);
}

void WebAudioSource::OnCreate() {
  WebAudioController::Reg(*this);
  WebAudioController::OnEndAudioSource.Add(this, &WebAudioSource::OnEndEventHandler);
}
void WebAudioSource::OnEnable() {
  if (m_PlayOnAwake) Play();
}
void WebAudioSource::OnDestroy() {
  m_IsDestroyed = true;
  WebAudioController::UnReg(*this);
}
void WebAudioSource::OnEndEventHandler(const std::string& webAudioSourceId) {
  if (webAudioSourceId != Id || !m_IsPlaying) return;
  if (!m_Loop) m_IsPlaying = false;
  m_OnEnd();
}

void WebAudioSource::mute(bool value) {
  if (std::exchange(m_Mute, value) != value) WebAudioController::Page().Update(*this);
}
void WebAudioSource::loop(bool value) {
  if (std::exchange(m_Loop, value) != value) WebAudioController::Page().Update(*this);
}
void WebAudioSource::volume(float value) {
  if (!std::isfinite(value) || engine::Approximately(m_Volume, engine::Clamp01(value))) return;
  m_Volume = engine::Clamp01(value);
  WebAudioController::Page().Update(*this);
}
void WebAudioSource::pitch(float value) {
  if (!std::isfinite(value)) return;
  value = std::clamp(value, LowestPitch, HighestPitch);
  if (engine::Approximately(m_Pitch, value)) return;
  m_Pitch = value;
  WebAudioController::Page().Update(*this);
}
void WebAudioSource::is3d(bool value) {
  if (std::exchange(m_Is3d, value) == value) return;
  if (value)
    WebAudioController::MarkAs3dSource(*this);
  else
    WebAudioController::UnMarkAs3dSource(*this);
  WebAudioController::Page().Update(*this);
}
void WebAudioSource::SendPanner() { WebAudioController::Page().Update(*this); }

AudioClipPointer WebAudioSource::clip() const {
  return m_Clip.empty() ? nullptr : std::make_shared<WebAudioClip>(m_Clip);
}
void WebAudioSource::clip(AudioClipPointer value) {
  auto own = std::dynamic_pointer_cast<const WebAudioClip>(value);
  m_Clip = own ? own->id : "";
}

bool WebAudioSource::Begin(const AudioClipPointer& audioClip, float volume, bool oneShot) {
  std::shared_ptr<const WebAudioClip> own;
  if (!Kelto::AudioWrapper::AudioClipWrapperHelper::TryConvert(audioClip, own)) return false;
  if (!own->IsValid() || !Enabled() || !Object().Active()) return false;
  WebAudioController::Play(*this, *own, volume, oneShot);
  if (m_Is3d) {
    SendPanner();
    WebAudioController::MarkAs3dSource(*this);
  }
  return m_IsPlaying = true;
}
void WebAudioSource::Play() { Begin(clip(), m_Volume, false); }
void WebAudioSource::PlayOneShot(const AudioClipPointer& audioClip, float volumeScale) {
  Begin(audioClip, m_Volume * volumeScale, true);
}
void WebAudioSource::Pause() {
  if (!m_IsPlaying || !Enabled() || !Object().Active()) return;
  m_IsPlayingBeforePause = m_IsPaused = true;
  m_IsPlaying = false;
  WebAudioController::Page().Pause(*this);
}
void WebAudioSource::UnPause() {
  if (!m_IsPaused || !Enabled() || !Object().Active()) return;
  m_IsPaused = false;
  m_IsPlaying = m_IsPlayingBeforePause;
  WebAudioController::Page().UnPause(*this);
}
void WebAudioSource::Stop() {
  if (!m_IsPlaying) return;
  m_IsPlaying = false;
  WebAudioController::Page().Stop(*this);
}

// ---- the controller

DESCRIBE(WebAudioController) {}
DESCRIBE(WebAudioCallbacks) { METHOD(AudioSourcesFinished); }

WebAudioController& WebAudioController::Instance() {
  if (!m_Instance) m_Instance = engine::world.FindFirst<WebAudioController>();
  if (!m_Instance) {
    engine::SceneObject& object = engine::world.Create("WebAudioController");
    object.Persist();
    m_Instance = object.Add<WebAudioController>();
    engine::world.Create("WebAudioCallbacks", &object).Add<WebAudioCallbacks>();
  }
  return *m_Instance;
}
WebAudioPage& WebAudioController::Page() {
  if (!s_Page) s_Page = MakeEngineAudioPage();
  return *s_Page;
}
void WebAudioController::Reg(WebAudioSource& webAudioSourse) {
  Instance().m_AudioSources.try_emplace(webAudioSourse.Id, WebAudioSourceCache{webAudioSourse});
}
void WebAudioController::UnReg(WebAudioSource& webAudioSourse) {
  if (m_Instance) m_Instance->m_AudioSources.erase(webAudioSourse.Id);
}
void WebAudioController::SetLogStatus(const std::string& webAudioSourseId, bool logging) {
  auto found = Instance().m_AudioSources.find(webAudioSourseId);
  if (found != Instance().m_AudioSources.end()) found->second.Logging = logging;
}
bool WebAudioController::GetLogStatus(const std::string& webAudioSourseId) {
  auto found = Instance().m_AudioSources.find(webAudioSourseId);
  return found != Instance().m_AudioSources.end() && found->second.Logging;
}

void WebAudioController::Play(WebAudioSource& webAudioSourse, const WebAudioClip& clip, float volume, bool oneShot) {
  const WebAudioClipData* data = clip.Data();
  const char* problem = !data                            ? "clipData is Null"
                        : data->FullRemotePath().empty() ? " clipData FullRemotePath IsNullOrEmpty"
                                                         : nullptr;
  if (!problem) return Page().Play(webAudioSourse, *data, volume, oneShot);
  if (GetLogStatus(webAudioSourse.Id))
    engine::LogInfo("WebAudio ERROR: WebAudioSourse: {}, \n {}, {}, {}", webAudioSourse.Id,
                    oneShot ? "PlayOneShot" : "Play", problem, clip.ToString());
}

void WebAudioController::SetPosition(WebAudioSource& webAudioSourse, const engine::Vec3& relativePosition) {
  if (std::isfinite(relativePosition.x + relativePosition.y + relativePosition.z))
    Page().SetPosition(webAudioSourse, relativePosition);
  else
    engine::LogError("[Web Audio System] SetPosition relativePosition is non Finite!!! webAudioSourse: {}",
                     webAudioSourse.Id);
}
void WebAudioController::MarkAs3dSource(WebAudioSource&) {
  WebAudioController& controller = Instance();
  if (Page().WantsPositions() && !controller.m_UpdateSourcesPositionSteprun.Running())
    controller.m_UpdateSourcesPositionSteprun = controller.StartRoutine(controller.UpdateSourcesPosition());
}
bool WebAudioController::HasPositionedSource() const {
  return std::any_of(m_AudioSources.begin(), m_AudioSources.end(),
                     [](const auto& entry) { return entry.second.AudioSourse && entry.second.AudioSourse->m_Is3d; });
}
engine::Routine WebAudioController::UpdateSourcesPosition() {
  while (HasPositionedSource()) {
    co_await engine::Until([] { return !s_Mute && !s_Pause && s_Volume > 0; });
    engine::AudioListener* listener = engine::AudioListener::Current();
    if (!listener) co_return;
    for (auto& [id, entry] : m_AudioSources) {
      WebAudioSource* source = entry.AudioSourse.get();
      if (source && source->m_Is3d && !source->m_isManual3d && source->m_IsPlaying && source->Running())
        SetPosition(*source, listener->Object().ToLocal(source->Object().Position()));
    }
    co_await engine::PhysicsStep();
  }
}

}  // namespace Web::Audio
