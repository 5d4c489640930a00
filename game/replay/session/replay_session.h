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

// All that a game mode needs of replays. It records a run, keeps it in the library, and plays it while the trucks are there.
//     ReplaySession::BeginRun("Freestyle", false);  ...  ReplaySession::EndRun();
// The last recording is forgotten with the next run, and with the mode. Calls that come at the wrong time do nothing.
// Source files: replay_session.cpp (recording), watching.cpp.
class ReplaySession final : public engine::Behaviour {
public:
    using Shared = ReplayRecording::Shared;

    ReplaySession();
    ~ReplaySession() override;

    static bool Enabled();

    // ---- Recording
    // Of all the factory's trucks. Without a level it is the current built-in one; test drives in the editor are left out.
    static void BeginRun(std::string gameMode, bool timed, const std::shared_ptr<PublishedLevel>& = {});
    static inline std::shared_ptr<const LevelGroup> league;  // whose event is driven: recordings tell its name and standings
    static std::optional<std::string> LeagueId();
    struct Racer {
        TruckRoot* truck;
        std::string driver;
    };
    static void BeginMatch(std::string gameMode, const LevelAsset& arena, const TruckRoot& player, std::span<const Racer>);
    static void EndMatch();  // kept if the player is signed in, and not offered
    static bool IsRecording();
    static bool FinishRun();  // keeps it in the library. False: there was none, or it was kept before
    static void EndRun();     // the same, and offers to watch it
    static void Discard();

    // While it is recorded.
    static void SetModeName(std::string);                                  // of a mode that a player wrote
    static void SetClock(std::function<float()> seconds, bool countdown);  // a running countdown is found without this
    static void SetScore(std::function<int(TruckRoot&)>);
    static void SetPosition(std::function<int(TruckRoot&)>);
    static void SetFinishTime(const TruckRoot&, float seconds);
    static void SetStandings(std::string seriesName, std::vector<ReplayStanding>);
    static void SetRound(std::string eventId, int round, std::string roundName);  // rounds of an event become one show
    static void RetargetTruck(const TruckRoot&, TruckRoot* copy);
    static void ReplacePlayersTruck(TruckRoot& fresh);  // by a repair: the recording goes on with the new one

    // Also after its end.
    static void SetResult(int placement, int racers, float finishTime, bool dnf);
    static void SetChampionship(const GameEntities::ChampionshipResults*);

    static std::string RoundName(int round);  // of a knockout; 0 is the qualifying
    static float HudSeconds(const UITimerCountDown&);

    // ---- The last recording
    static Shared LastRecording();
    static engine::Span LastThumbnail();  // JPEG; may be empty
    static std::string StoredId(const ReplayRecording&);
    static bool SetSaved(const Shared&, bool);  // else the oldest make room for new ones

    // ---- Watching it
    static bool CanWatch();
    static bool Watch(engine::SceneObject& keptUi);  // all other displays are hidden meanwhile
    static bool Open(Shared bound);                  // becomes the last one, and plays in the viewer
    static void StopWatching();
    static bool IsWatching() { return Playback(); }
    static engine::Bytes DirectedBytes(ReplayRecording&);  // the file, with the director's edit while its level is there
    static ReplayPlayer* Playback();                       // nullptr: nothing is watched
    static ReplayCamera* Camera();

    // Makes a film of what is watched, in pictures of the target's size. Layered: into a folder, with graphics, sounds and
    // captions in files of their own. Its progress goes from 0 to 1. See ../film.
    static engine::Task<Response<>> ExportAsync(engine::RenderTexture& target, engine::Path, bool layered,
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
    static Shared Changeable();  // the one under way, else the last
    static void Restore(const Shared&);
    static void Keep(const Shared&, engine::Span thumbnail);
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
    std::shared_ptr<PublishedLevel> level_;  // that is recorded, if it is a player's
    Shared last_;
    engine::Bytes lastThumbnail_;
    RootSet lastRoots_;
    bool offered_ = false;

    engine::Ref<ReplayPlayer> playback_;
    engine::Ref<ReplayCamera> camera_;
    std::vector<engine::Ref<TruckRoot>> builtTrucks_;  // for the other rounds of a show
    std::unique_ptr<HiddenGameUi> hiddenUi_;
    std::optional<ReplayEdit> exportOriginal_;  // while a film plays parts of it
};

}  // namespace game
