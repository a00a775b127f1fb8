#include "level/music/music_player.h"

#include "engine/platform/preferences.h"
#include "engine/types/document.h"

namespace Kelto::MusicPlayerSystem {

DESCRIBE(MusicPlayerTrackConfig) { FIELDS(_uniqueID, _clipContainer, _name, _icon); }
DESCRIBE(ListMusicPlayerTrackConfigs) { FIELDS(_objects); }
DESCRIBE(MusicPlayer) { FIELDS(_listTracks, _audioSource); }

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
  _audioSource->loop(false);
  _audioSource->OnEnd().Add(this, [this] { Next(true); });
  LoadData();
  if (!_currentTrack) SetNewTrack(0, true, true);
  _isInitialized = true;
}

void MusicPlayer::LoadData() {
  std::string text = engine::preferences.GetString(SAVE_KEY);
  if (text.empty()) return;
  SavedMusic saved;
  if (!engine::Load(saved, text, {}, SAVE_KEY))
    return engine::LogError("Error Load Data - Music Player!!! Error: {} is damaged", SAVE_KEY);
  int index;
  if (_listTracks->Find(saved.currentTrackID, &index)) SetNewTrack(index, !saved.isStopped, false);
}

void MusicPlayer::SaveData(bool stopped) {
  SavedMusic saved{_currentTrack ? _currentTrack->UniqueID() : "", stopped};
  engine::preferences.SetString(SAVE_KEY, engine::Save(saved));
}

void MusicPlayer::SetNewTrack(int index, bool play, bool save) {
  const auto& tracks = _listTracks->Objects();
  if (tracks.empty()) return;
  if (index >= int(tracks.size())) index = 0;
  if (index < 0) index = int(tracks.size()) - 1;
  _currentTrack = tracks[size_t(index)];
  _currentTrackIndex = index;
  if (play)
    Play(save);
  else
    Stop(save);
  OnChangeCurrentTrack(_currentTrack.get());
  OnChangeCurrentTrackEmpty();
}

void MusicPlayer::SetStopped(bool stopped) {
  _isStopped = stopped;
  OnChangeIsStopped(stopped);
  OnChangeIsStoppedEmpty();
}

void MusicPlayer::Play(bool save) {
  SetStopped(false);
  _audioSource->clip(_currentTrack ? _currentTrack->Clip() : nullptr);
  _audioSource->Play();
  if (save) SaveData();
}
void MusicPlayer::Stop(bool save) {
  SetStopped(true);
  _audioSource->Stop();
  if (save) SaveData();
}
void MusicPlayer::Pause(bool save) {
  SetStopped(true);
  _audioSource->Pause();
  if (save) SaveData();
}
void MusicPlayer::UnPause(bool save) {
  if (!_audioSource->isPlaying()) return Play(true);
  SetStopped(false);
  _audioSource->UnPause();
  if (save) SaveData();
}
void MusicPlayer::GiveWay() {
  Pause(false);
  SaveData(false);
}

}  // namespace Kelto::MusicPlayerSystem
