#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/path.h"
#include "engine/core/task.h"
#include "engine/core/turns.h"
#include "engine/scene/behaviour.h"
#include "game/replay/recording/object_paths.h"
#include "game/replay/recording/replay_recording.h"

namespace engine {
class RenderTexture;
}

namespace game::GameEntities {
struct ChampionshipResults;
}

namespace game {
class LevelGroup;
class PublishedLevel;
struct LevelAsset;

class HiddenGameUi;
class ReplayCamera;
class ReplayPlayer;
class ReplayRecorder;
class UITimerCountDown;

// Records a run for a game mode, stores it in the library, and can replay it with the same trucks.
//     ReplaySession::BeginRun("Freestyle", false);  ...  ReplaySession::EndRun();
// The last recording is dropped when the next run begins, or when the mode ends. Calls at the wrong time do nothing.
// Source files: replay_session.cpp (recording), watching.cpp.
class ReplaySession final : public engine::Behaviour {
public:
    using Shared = ReplayRecording::Shared;

    ReplaySession();
    ~ReplaySession() override;

    static bool Enabled();

    // ---- Recording
    // Records all trucks that Generator has made. No level means the loaded arena. The editor's test drives aren't recorded.
    static void BeginRun(std::string gameMode, bool timed, const std::shared_ptr<PublishedLevel>& = {});
    static inline std::shared_ptr<const LevelGroup> league;  // the league that has the event; recordings mention it
    static std::optional<std::string> LeagueId();
    struct Racer {
        TruckRoot* truck;
        std::string driver;
    };
    // Without an arena, a level of a player is loaded: name it by SetLevel.
    static void BeginMatch(std::string gameMode, const LevelAsset* arena, const TruckRoot& player, std::span<const Racer>);
    static void EndMatch();  // stores the recording if the player is signed in. Doesn't offer to watch it
    static bool IsRecording();
    static bool FinishRun();  // stores it in the library. False: there was none, or it is stored already
    static void EndRun();     // like FinishRun, and offers to watch the replay
    static void Discard();

    // During a recording
    static void SetModeName(std::string);  // only for modes that players wrote
    static void SetLevel(std::string id, std::string name);
    static void SetLevel(const PublishedLevel&);                           // a published level, which others can load, too
    static void SetClock(std::function<float()> seconds, bool countdown);  // modes with a UITimerCountDown don't need it
    static void SetScore(std::function<std::optional<int>(TruckRoot&)>);
    static void SetPosition(std::function<int(TruckRoot&)>);
    static void SetFinishTime(const TruckRoot&, float seconds);
    static void SetStandings(std::string seriesName, std::vector<ReplayStanding>);
    static void SetRound(std::string eventId, int round, std::string roundName);  // an event's rounds become a show
    static void RetargetTruck(const TruckRoot&, TruckRoot* copy);
    static void ReplacePlayersTruck(TruckRoot& fresh);  // a repair has built a new truck: records that one from now on

    // During a recording and after it
    static void SetResult(int placement, int racers, float finishTime, bool dnf);
    static void SetChampionship(const GameEntities::ChampionshipResults*);

    static std::string RoundName(int round);  // for a round of a knockout; 0 is the qualifying
    static float HudSeconds(const UITimerCountDown&);

    // ---- The last recording
    static Shared LastRecording();
    static engine::Span LastThumbnail();  // JPEG; may be empty
    static std::string StoredId(const ReplayRecording&);
    static bool SetSaved(const Shared&, bool);  // sets or takes away its star, see ReplayLibrary
    static bool StarWaiting(const Shared&);     // gives a run a star that the disk hasn't taken yet. False: it doesn't wait

    // ---- Watching it
    static bool CanWatch();
    static bool Watch(engine::SceneObject& keptUi);  // hides everything on the screen except `keptUi`
    static bool Open(Shared bound);                  // takes it for the last recording, and plays it in the viewer
    static void StopWatching();
    static bool IsWatching() { return Playback(); }
    static engine::Bytes DirectedBytes(ReplayRecording&);  // as a file, with cameras and cuts if its level is still loaded
    static ReplayPlayer* Playback();                       // nullptr: nothing is watched
    static ReplayCamera* Camera();

    // Makes a film of the replay that is being watched, in the target's size. It plays `edit` meanwhile; the player's own
    // edit stays, even if the game is closed. `layered` makes a folder, with graphics, sounds and captions in separate
    // files. `progress` gets numbers from 0 to 1. See ../film.
    static engine::Task<Response<>> ExportAsync(ReplayEdit edit, engine::RenderTexture& target, engine::Path, bool layered,
                                                std::function<void(float)> progress, engine::Cancel);

    void OnAwake() override;
    void OnPhysics() override;
    void OnDestroy() override;

    static constexpr int kOrder = engine::Order::kRecorders;
    static void Describe(engine::Type<ReplaySession>&);

private:
    static ReplaySession& Instance();
    static ReplayRecorder* Recorder();
    static void Finish();
    static Shared Changeable();  // the running recording, or else the last one
    static void Restore(const Shared&);
    static void Keep(const Shared&, engine::Span thumbnail, std::optional<bool> saved = {});
    void OnModeChanging(const std::string&) { Discard(); }

    // watching.cpp
    void WatchShow(const Shared& show, engine::SceneObject& keptUi);
    void BeginPlayback(Shared, engine::SceneObject& keptUi);
    void StopPlayback();
    void DestroyBuiltTrucks();
    void RestoreExportEdit(ReplayRecording&);

    static inline engine::Ref<ReplaySession> instance_;
    std::unique_ptr<ReplayRecorder> recorder_;
    engine::Ref<TruckRoot> player_;
    std::shared_ptr<PublishedLevel> level_;  // the level that is recorded, if a player has made it
    Shared last_;
    engine::Bytes lastThumbnail_;
    RootSet lastRoots_;
    bool offered_ = false;

    engine::Ref<ReplayPlayer> playback_;
    engine::Ref<ReplayCamera> camera_;
    std::vector<engine::Ref<TruckRoot>> builtTrucks_;  // trucks that only other rounds of a show need
    std::unique_ptr<HiddenGameUi> hiddenUi_;
    std::optional<ReplayEdit> exportOriginal_;  // what the player had cut, while a film shows only parts
};

}  // namespace game
