#include "platform/web_audio.h"

#include <algorithm>

namespace Web::Audio {

float WebAudioClip::length() const {
  engine::AudioClip* clip = engine::audioClips.Find(id);
  return clip ? std::max(clip->Length(), 1.f) : 1;
}
bool WebAudioClip::Equals(const AudioClipWrapper& other) const {
  auto* clip = dynamic_cast<const WebAudioClip*>(&other);
  return clip && clip->id == id;
}

DESCRIBE(WebAudioSource) {
  FIELDS(m_PlayOnAwake, m_Clip, m_Mute, m_Loop, m_Volume, m_Pitch, m_Is3d, m_MinDistance, m_MaxDistance,
         m_RolloffFactor, m_ConeOuterGain, m_DistanceModel);
}

void WebAudioSource::OnCreate() {
  if (m_PlayOnAwake) Play();
}

void WebAudioSource::volume(float value) {
  Set(m_Volume, std::clamp(value, AudioConstants::MIN_VOLUME, AudioConstants::MAX_VOLUME));
}
void WebAudioSource::pitch(float value) {
  Set(m_Pitch, std::clamp(value, AudioConstants::MIN_PITCH, AudioConstants::MAX_PITCH));
}

AudioClipPointer WebAudioSource::clip() const {
  return m_Clip.empty() ? nullptr : std::make_shared<WebAudioClip>(m_Clip);
}
void WebAudioSource::clip(AudioClipPointer value) {
  auto own = std::dynamic_pointer_cast<const WebAudioClip>(value);
  m_Clip = own ? own->id : "";
}

void WebAudioSource::Apply() {
  if (!m_Native) return;
  m_Native->Channel = m_Channel;
  m_Native->Mute = m_Mute;
  m_Native->Loop = m_Loop;
  m_Native->Volume = m_Volume;
  m_Native->Pitch = m_Pitch;
  m_Native->SpatialBlend = m_Is3d ? 1 : 0;
  m_Native->MinDistance = m_MinDistance;
  m_Native->MaxDistance = m_MaxDistance;
  m_Native->Rolloff =
      m_DistanceModel == DistanceModel::Linear ? engine::AudioRolloff::Linear : engine::AudioRolloff::Logarithmic;
}

void WebAudioSource::Begin(const AudioClipPointer& audioClip, float volume, bool oneShot) {
  std::shared_ptr<const WebAudioClip> own;
  if (!Kelto::AudioWrapper::AudioClipWrapperHelper::TryConvert(audioClip, own)) return;
  if (!own->IsValid() || !Enabled() || !Object().Active()) return;
  m_IsPlaying = true;
  const engine::ClipRef sound(own->id);
  if (!sound) return;
  if (!m_Native) {
    m_Native = Object().Add<engine::AudioSource>();
    m_Native->OnEnd.Add(this, &WebAudioSource::End);
  }
  if (oneShot && m_Native->IsPlaying()) return m_Native->PlayOneShot(sound.get(), volume);
  Apply();
  m_Native->Clip = sound;
  m_Native->Volume = volume;
  m_Native->Loop = m_Loop && !oneShot;
  m_Native->Play();
}
void WebAudioSource::End() {
  if (!m_IsPlaying) return;
  if (!m_Loop) m_IsPlaying = false;
  m_OnEnd();
}

void WebAudioSource::Play() { Begin(clip(), m_Volume, false); }
void WebAudioSource::PlayOneShot(const AudioClipPointer& audioClip, float volumeScale) {
  Begin(audioClip, m_Volume * volumeScale, true);
}
void WebAudioSource::Pause() {
  if (!m_IsPlaying || !Enabled() || !Object().Active()) return;
  m_IsPlayingBeforePause = m_IsPaused = true;
  m_IsPlaying = false;
  if (m_Native) m_Native->SetPaused(true);
}
void WebAudioSource::UnPause() {
  if (!m_IsPaused || !Enabled() || !Object().Active()) return;
  m_IsPaused = false;
  m_IsPlaying = m_IsPlayingBeforePause;
  if (m_Native) m_Native->SetPaused(false);
}
void WebAudioSource::Stop() {
  if (!m_IsPlaying) return;
  m_IsPlaying = false;
  if (m_Native) m_Native->Stop();
}

}  // namespace Web::Audio
