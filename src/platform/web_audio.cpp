#include "platform/web_audio.h"

#include <algorithm>
#include <filesystem>

#include "foundation/utility.h"
#include "platform/bridge/remote_config.h"
#include "records/remote_settings.h"

namespace Web::Audio {

DESCRIBE(WebAudioClipData) {
  FIELDS(Id, Key, FileName, FileExtension, RelativePath, FileSize, Length, StreamingAssetsPath);
}
DESCRIBE(WebAudioDataBase) { FIELDS(LocalStoragePath, m_RemotePaths, m_AudioClips, m_AudioClipsFromStreamingAssets); }

static std::string JoinAudioPath(const std::string& root, const std::string& path) {
  std::string full = (std::filesystem::path(root) / path).string();
  std::replace(full.begin(), full.end(), '\\', '/');
  return full;
}
std::string WebAudioDataBase::GetNewFullLocalPath(const WebAudioClipData& data) const {
  return JoinAudioPath(data.StreamingAssetsPath ? "StreamingAssets" : LocalStoragePath, data.RelativePath);
}
std::string WebAudioDataBase::GetNewFullRemotePath(const WebAudioClipData& data) const {
  return JoinAudioPath(data.StreamingAssetsPath ? "StreamingAssets" : RemoteStoragePath(), data.RelativePath);
}

WebAudioClipData::WebAudioClipData(std::string key, std::string relativePath, bool streamingAssetsPath)
    : Key(std::move(key)), RelativePath(std::move(relativePath)), StreamingAssetsPath(streamingAssetsPath) {
  std::filesystem::path file = FullLocalPath();
  FileName = file.filename();
  FileExtension = file.extension();
  std::error_code error;
  FileSize = std::max<int64_t>(int64_t(std::filesystem::file_size(file, error)), 0);
  if (error) engine::LogWarning("The sound file {} can't be read: {}", file.string(), error.message());
}
std::string WebAudioClipData::FullLocalPath() const {
  WebAudioDataBase* base = WebAudioDataBase::GetInstance();
  return base ? base->GetNewFullLocalPath(*this) : "";
}
std::string WebAudioClipData::FullRemotePath() const {
  WebAudioDataBase* base = WebAudioDataBase::GetInstance();
  return base ? base->GetNewFullRemotePath(*this) : "";
}
std::string WebAudioClipData::FileSizeFormated() const {
  return Drav::Utility::GetHumanReadableSize(FileSize, false) + Drav::Utility::GetSizeUnits(FileSize);
}
std::string WebAudioClipData::ToString() const {
  return fmt::format("id: {}\nKey: {}\nFileName: {}\nFullLocalPath: {}\nFullRemotePath: {}\nFileSizeFormated: {}", Id,
                     Key, FileName, FullLocalPath(), FullRemotePath(), FileSizeFormated());
}

static std::unique_ptr<WebAudioDataBase> s_OwnDataBase;

WebAudioDataBase* WebAudioDataBase::GetInstance() {
  if (s_OwnDataBase) return s_OwnDataBase.get();
  static constexpr const char* listed = "WebAudioData";
  if (engine::content.Has(listed)) return engine::content.Find<WebAudioDataBase>(listed);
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
  namespace GameConstants = Drav::GameConstants;
  int index = Drav::RemoteConfig::Get(GameConstants::RC_NAME_WEB_AUDIO_INDEX_REMOTE_PATH,
                                      GameConstants::RC_DEFAULT_WEB_AUDIO_INDEX_REMOTE_PATH);
  return std::min(std::max(index, 0), int(m_RemotePaths.size()) - 1);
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
  if (std::exchange(m_Mute, value) != value) WebAudioController::Page().SetMute(*this, value);
}
void WebAudioSource::loop(bool value) {
  if (std::exchange(m_Loop, value) != value) WebAudioController::Page().SetLoop(*this, value);
}
void WebAudioSource::channel(engine::AudioChannel value) {
  if (std::exchange(m_Channel, value) != value) WebAudioController::Page().SetVolume(*this, m_Volume);
}
void WebAudioSource::volume(float value) {
  if (!std::isfinite(value) || engine::Approximately(m_Volume, WebAudioController::ClampVolume(value))) return;
  m_Volume = WebAudioController::ClampVolume(value);
  WebAudioController::Page().SetVolume(*this, m_Volume);
}
void WebAudioSource::pitch(float value) {
  if (!std::isfinite(value) || engine::Approximately(m_Pitch, WebAudioController::ClampPitch(value))) return;
  m_Pitch = WebAudioController::ClampPitch(value);
  WebAudioController::Page().SetPitch(*this, m_Pitch);
}
void WebAudioSource::is3d(bool value) {
  if (std::exchange(m_Is3d, value) == value) return;
  if (value)
    WebAudioController::MarkAs3dSource(*this);
  else
    WebAudioController::UnMarkAs3dSource(*this);
  SendPanner();
}
void WebAudioSource::SendPanner() { WebAudioController::Page().SetPannerAttributes(*this); }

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

void WebAudioController::ConsoleLogError(const std::string& message) { engine::LogInfo("WebAudio ERROR: {}", message); }
void WebAudioController::ConsoleLogError(const std::string& webAudioSourseId, const std::string& message) {
  if (GetLogStatus(webAudioSourseId))
    ConsoleLogError(fmt::format("WebAudioSourse: {}, \n {}", webAudioSourseId, message));
}

void WebAudioController::Play(WebAudioSource& webAudioSourse, const WebAudioClip& clip, float volume, bool oneShot) {
  std::string what = oneShot ? "PlayOneShot, " : "Play, ";
  const WebAudioClipData* data = clip.Data();
  if (!webAudioSourse.Object().Active())
    ConsoleLogError(what + "WebAudioSourse scenode is not active");
  else if (!clip.IsValid())
    ConsoleLogError(webAudioSourse.Id, what + "WebAudioClip is Null");
  else if (!data)
    ConsoleLogError(webAudioSourse.Id, what + "clipData is Null, " + clip.ToString());
  else if (data->FullRemotePath().empty())
    ConsoleLogError(webAudioSourse.Id, what + " clipData FullRemotePath IsNullOrEmpty, " + clip.ToString());
  else
    Page().Play(webAudioSourse, *data, volume, oneShot);
}

engine::SceneObject* WebAudioController::ListenerCamera() {
  if (engine::SceneObject* camera = Instance().m_MainCamera.get()) return camera;
  engine::AudioListener* listener = engine::AudioListener::Current();
  return listener ? &listener->Object() : nullptr;
}
void WebAudioController::SetPositionRelativeToCamera(WebAudioSource& source) {
  engine::SceneObject* camera = ListenerCamera();
  if (camera && source.m_Is3d && !source.m_isManual3d && source.m_IsPlaying && !source.m_IsPaused && source.Running())
    SetPosition(source, camera->ToLocal(source.Object().Position()));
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
    if (!ListenerCamera()) co_return;
    for (auto& [id, entry] : m_AudioSources)
      if (entry.AudioSourse) SetPositionRelativeToCamera(*entry.AudioSourse);
    co_await engine::PhysicsStep();
  }
}

}  // namespace Web::Audio
