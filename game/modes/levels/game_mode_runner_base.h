#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/run/run.h"
#include "game/screens/levels/results/level_objectives.h"

namespace game {

// Plays a level of the editor in one game mode, in a test drive or for real. It lies beside the GameModeData of that mode, and
// leads through one `Run` after the other. A mode says what its rules are, adds displays in OnReady, and judges the end.
class GameModeRunnerBase : public engine::Behaviour, public IRunMode {
public:
    template <class T> using Ref = engine::Ref<T>;
    enum class CloseMode { EndRun, Restart, MainMenu };

    struct IGameModeRunnerParameters {
        virtual ~IGameModeRunnerParameters() = default;
    };
    using Parameters = std::shared_ptr<const IGameModeRunnerParameters>;
    struct PlayMode {
        std::string name;
        LanguageKey displayName;
        bool enabled;
        GameModeRunnerBase::Parameters parameters = nullptr;
    };

    static std::vector<GameModeRunnerBase*> All();  // sorted like their objects in the scene

    virtual GameModeData& Mode() const { return *Get<GameModeData>(); }
    std::string GamemodeTag() const { return Mode().GamemodeTag(); }
    LanguageKey ModeName() const { return Mode().DisplayName(); }
    virtual std::vector<PlayMode> GetPlayModes() const;
    std::string RecordedMode() const { return Rules().replay; }  // the mode's name in replays and leaderboards

    void Initialize(std::shared_ptr<PublishedLevel>, Parameters);  // without a level, it begins a test drive
    void Restart();
    void Stop();  // clears away all that it made, and tells nobody
    Run::Phase CurrentPhase() const { return CurrentRun() ? CurrentRun()->CurrentPhase() : Run::Phase::Idle; }

    engine::Event<CloseMode> onEndGamemode;  // the player leaves. Whoever started the run then stops it
    engine::Event<> onRestartGamemode;       // between two runs: the level is to be put back

    void OnGo(Run&) override;  // overrides must call this one, too
    void OnOver(Run&, End) override;
    void OnMenu(Run&, PauseMenuAction) override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;
    void OnUpdate() override;
    void OnDestroy() override { Stop(); }

    static void Describe(engine::Type<GameModeRunnerBase>&);

protected:
    struct Result {
        LanguageKey title, message;
        std::optional<int> score = {};  // points or ms; none: the player failed
        int bestCombo = 0;
        double seconds = 0;  // how long the player has driven
        std::vector<LevelObjective> objectives = {};
    };

    virtual RunRules Rules() const { return Rules::PlayersLevel(GamemodeTag()); }
    virtual const engine::Transform& StartPlace() const = 0;
    virtual std::vector<RunPlace::Opponent> OpponentPlaces() const { return {}; }
    // true: it starts the level's scripts itself. False: mods run beside it
    virtual bool IsMatchHost() const { return false; }
    virtual void OnInitialize() {}  // called once, not at restarts. Throws if the level can't be played in this mode
    virtual Result Judge(Run&, End) { return {}; }
    virtual bool HasScored() const { return true; }  // false: a league has nothing to count if the player ends the run now
    // Whether the player has reached something that is not stored yet. It counts, whichever way they leave
    virtual bool HasResult(const Run&) const;
    // What a run against the clock has brought so far, with the combo that is running. 0: the player may leave unasked
    virtual float PointsSoFar(const Run&) const { return 0; }
    virtual void GiveUp(Run& run) { run.GiveUp(); }
    virtual void OnTearDown() {}  // displays and trucks are removed without it

    // Overridden by modes with several runs.
    virtual void Begin(bool showLevel);
    virtual const Run* CurrentRun() const { return run_ ? &*run_ : nullptr; }
    RunPlace PlaceToRun(bool showLevel) const;
    // Saves what the player has won at once, so that they may close the game. The returned function shows it.
    [[nodiscard]] std::function<void()> Settle(const Result&);
    // Shows a display for the whole run. Photos only hide displays that were shown by this function.
    template <class T> static T& ShowDisplay(Run& run, const char* name) {
        T& display = run.CreateDisplay<T>(name);
        display.SetVisibility(true);
        return display;
    }
    void HideDisplays() const;  // called at a run's end, since the photo and the results need the place
    void Leave(CloseMode);
    bool IsTestDrive() const { return !publishedLevel_; }
    bool IsLeague() const;

    std::shared_ptr<PublishedLevel> publishedLevel_;
    Parameters parameters_;
    std::optional<Run> run_;

private:
    void StartMods();
    bool TakeEdits();  // applies edits from the script editor; true: the runner restarts
    void SettleUnseen(Run&);
    void ShowPlainResult(const Result&);
    std::function<void()> SettleRanked(const Result&);
    engine::Task<> BeginAgain();

    Ref<engine::SceneObject> result_;
    engine::Task<> restarting_;
    bool playing_ = false, endedByPlayer_ = false;
};

}  // namespace game
