#pragma once
// The music of a level: tracks in their order. It remembers on this device which one was on, and whether the player
// stopped it.
#include "app/entry_point.h"
#include "engine/scene/content.h"
#include "engine/ui/values.h"
#include "foundation/audio/audio_wrapper.h"
#include "foundation/list_datacards.h"
#include "foundation/text_helper.h"

namespace Kelto::MusicPlayerSystem {

class MusicPlayerTrackConfig : public engine::Asset {
  CLASS(MusicPlayerTrackConfig, engine::Asset)
 public:
  const std::string& UniqueID() const { return _uniqueID; }
  AudioWrapper::AudioClipPointer Clip() const { return _clipContainer.Clip(); }
  std::string Name() const { return _name.ToString(); }
  engine::ui::Picture Icon() const { return _icon; }

 private:
  std::string _uniqueID;
  AudioWrapper::AudioClipContainer _clipContainer;
  Utils::UniversalStringFormat _name;
  engine::ui::Picture _icon;
};

class ListMusicPlayerTrackConfigs : public engine::Asset,
                                    public Utils::ListDatacards<MusicPlayerTrackConfig, std::string> {
  CLASS(ListMusicPlayerTrackConfigs, engine::Asset)
 protected:
  bool Compare(const MusicPlayerTrackConfig& track, const std::string& id) const override {
    return track.UniqueID() == id;
  }
};

class MusicPlayer : public engine::Component, public Drav::IInitializable {
  CLASS(MusicPlayer, engine::Component)
 public:
  static constexpr const char* SAVE_KEY = "MUSIC_PLAYER_SAVES";
  engine::Event<MusicPlayerTrackConfig*> OnChangeCurrentTrack;
  engine::Event<> OnChangeCurrentTrackEmpty;
  engine::Event<bool> OnChangeIsStopped;
  engine::Event<> OnChangeIsStoppedEmpty;

  void Initialize() override;
  bool IsInitialized() const override { return _isInitialized; }
  MusicPlayerTrackConfig* CurrentTrack() const { return _currentTrack.get(); }
  int CurrentTrackIndex() const { return _currentTrackIndex; }
  bool IsStopped() const { return _isStopped; }

  void SetNewTrack(int index, bool play, bool save);  // wraps round at both ends
  void Next(bool play) { SetNewTrack(_currentTrackIndex + 1, play, true); }
  void Prev(bool play) { SetNewTrack(_currentTrackIndex - 1, play, true); }
  void Play(bool save);  // from the start
  void Stop(bool save);
  void Pause(bool save);
  void UnPause(bool save);
  void GiveWay();  // pauses for the radio; the next level begins with music again
  void LoadData();
  void SaveData() { SaveData(_isStopped); }

 private:
  void SetStopped(bool stopped);
  void SaveData(bool stopped);
  engine::Ref<ListMusicPlayerTrackConfigs> _listTracks;
  engine::Ref<AudioWrapper::AudioSourceWrapper> _audioSource;
  engine::Ref<MusicPlayerTrackConfig> _currentTrack;
  int _currentTrackIndex = 0;
  bool _isStopped = false, _isInitialized = false;
};

}  // namespace Kelto::MusicPlayerSystem

namespace Drav {
using Kelto::MusicPlayerSystem::MusicPlayer;
}
