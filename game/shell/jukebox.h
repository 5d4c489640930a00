#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/address.h"
#include "engine/core/event.h"
#include "engine/core/random.h"
#include "engine/scene/behaviour.h"

namespace engine {
class AudioClip;
class AudioSource;
}  // namespace engine

namespace game {

struct Song {
    std::string clipAddress = {};  // empty: the clip is given
    engine::Ref<engine::AudioClip> clip = {};
    std::string artist = {}, title = {};
    bool playable = false;  // true: it may be drawn by chance. Any song can be asked for by its title
    int lastPlayed = 0;     // which song of the session it was, counted from 1; 0: it hasn't played

    std::string Text() const { return artist.empty() ? title : artist + " - " + title; }
    static void Describe(engine::Type<Song>&);
};

struct PlayList {
    std::string name = {};
    std::vector<Song> songs = {};

    static void Describe(engine::Type<PlayList>&);
};

struct JukeBoxArgs {
    std::string title, artist;
    float length = 0;  // seconds

    std::string Text() const { return artist + " - " + title; }
};

// The music of the game: one song after the other, of which only the one that plays is in memory. There is one, in the
// game's scene. The static functions mean that one, and do nothing while there is none:
//     Jukebox::NextTrack();
//     Jukebox::SetVolume(80);
//     named = Jukebox::AddHandler([this](Jukebox&, const JukeBoxArgs& song) { label->Set(song.Text()); });
class Jukebox final : public engine::Behaviour {
public:
    using SongChangeHandler = std::function<void(Jukebox&, const JukeBoxArgs&)>;

    std::vector<PlayList> playlists;
    int currentSong = 0, currentPlaylist = 0;
    float volume = 50;  // percent of the player's music volume
    bool random = false, playOnStart = false, keepBetweenScenes = false;
    bool playMusic = true;  // false: no song follows

    static constexpr float kEventVolume = 80;  // percent, while trucks can be heard

    static Jukebox* Instance() { return instance_.Get(); }

    static void Play();
    static void Play(std::string_view title);  // without such a song, the current one begins again
    static void NextTrack();
    static void PreviousTrack();
    static void Pause();  // pauses the music, or lets it go on if it is paused
    static void Stop();
    static bool IsPlaying();

    static void SetVolume(float percent);
    static void Swell(float seconds);  // grows from kEventVolume to the full volume, until SetVolume is given another
    static void SetVolume();           // call it after the player's music volume, or the field `volume`, has changed

    // The handler hears of each song that begins, and at once of one that plays.
    static engine::Subscription AddHandler(SongChangeHandler);

    float Time() const;  // seconds into the song
    void SetTime(float);
    void SetPlaylist(int index);
    void SetPlaylist(std::string_view name);  // in any letter case
    std::string CurrentSong() const;
    std::string CurrentPlaylist() const;

    engine::Task<void> LoadSongFromURL(std::string path, bool autoStart, int listPlace);  // a file on this machine

    void OnAwake() override;
    void OnEnable() override;
    void OnStart() override;
    void OnUpdate() override;
    void OnDisable() override;
    static void Describe(engine::Type<Jukebox>&);

private:
    std::vector<Song>* Songs();
    Song* Current();
    const Song* Current() const;
    JukeBoxArgs Playing() const;
    int DrawAnother(bool playableOnly);
    void Step(int direction);
    void Advance();
    void Load();
    engine::Task<void> BeginWhenLoaded(engine::Operation);
    void Begin(engine::AudioClip&);
    void SkipUnplayable();
    void Silence();

    static inline engine::Ref<Jukebox> instance_;

    engine::Ref<engine::AudioSource> source_;
    engine::Event<Jukebox&, const JukeBoxArgs&> songChanged_;
    engine::Operation clipHandle_;  // of the song that plays
    int loadGeneration_ = 0;        // counts the loads: one that ends after another has begun is ignored
    bool goesOn_ = false;           // go on with the next song when this one ends
    float swelling_ = 0;            // by how many percent the volume grows each second
    int skipped_ = 0;               // songs in a row that had no clip
    int played_ = 0;                // how many songs have been played
    engine::Random chance_{0};      // a source of its own, so that music doesn't change the chances of anything else
};

}  // namespace game
