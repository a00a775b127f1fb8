#include "level/music/music_player.h"

#include "engine/platform/preferences.h"
#include "engine/types/document.h"

namespace Kelto::MusicPlayerSystem {

DESCRIBE(MusicPlayerTrackConfig) { FIELDS(_uniqueID, _clipContainer, _name, _icon); }
DESCRIBE(ListMusicPlayerTrackConfigs) { FIELDS(_objects); }
DESCRIBE(MusicPlayer) { FIELDS(m_ListTracks, m_AudioSource); }

struct SavedMusic {
  CLASS(SavedMusic, void)
 public:
  std::string currentTrackID;
  bool isStopped = false;
};
DESCRIBE(SavedMusic) {
  FIELD(currentTrackID).As("cTID");
  FIELD(isStopped).As("iS");
}

void MusicPlayer::Initialize() {
  m_AudioSource->loop(false);
  m_AudioSource->OnEnd().Add(this, [this] { Next(true); });
  LoadData();
  if (!m_CurrentTrack) SetNewTrack(0, true, true);
  m_IsInitialized = true;
}

void MusicPlayer::LoadData() {
  std::string text = engine::preferences.GetString(SAVE_KEY);
  if (text.empty()) return;
  SavedMusic saved;
  if (!engine::Load(saved, text, {}, SAVE_KEY))
    return engine::LogError("Error Load Data - Music Player!!! Error: {} is damaged", SAVE_KEY);
  int index;
  if (m_ListTracks->Find(saved.currentTrackID, &index)) SetNewTrack(index, !saved.isStopped, false);
}

void MusicPlayer::SaveData(bool stopped) {
  SavedMusic saved{m_CurrentTrack ? m_CurrentTrack->UniqueID() : "", stopped};
  engine::preferences.SetString(SAVE_KEY, engine::Save(saved));
}

void MusicPlayer::SetNewTrack(int index, bool play, bool save) {
  const auto& tracks = m_ListTracks->Objects();
  if (tracks.empty()) return;
  if (index >= int(tracks.size())) index = 0;
  if (index < 0) index = int(tracks.size()) - 1;
  m_CurrentTrack = tracks[size_t(index)];
  m_CurrentTrackIndex = index;
  if (play)
    Play(save);
  else
    Stop(save);
  OnChangeCurrentTrack(m_CurrentTrack.get());
  OnChangeCurrentTrackEmpty();
}

void MusicPlayer::SetStopped(bool stopped) {
  m_IsStopped = stopped;
  OnChangeIsStopped(stopped);
  OnChangeIsStoppedEmpty();
}

void MusicPlayer::Play(bool save) {
  SetStopped(false);
  m_AudioSource->clip(m_CurrentTrack ? m_CurrentTrack->Clip() : nullptr);
  m_AudioSource->Play();
  if (save) SaveData();
}
void MusicPlayer::Stop(bool save) {
  SetStopped(true);
  m_AudioSource->Stop();
  if (save) SaveData();
}
void MusicPlayer::Pause(bool save) {
  SetStopped(true);
  m_AudioSource->Pause();
  if (save) SaveData();
}
void MusicPlayer::UnPause(bool save) {
  if (!m_AudioSource->isPlaying()) return Play(true);
  SetStopped(false);
  m_AudioSource->UnPause();
  if (save) SaveData();
}
void MusicPlayer::GiveWay() {
  Pause(false);
  SaveData(false);
}

}  // namespace Kelto::MusicPlayerSystem
