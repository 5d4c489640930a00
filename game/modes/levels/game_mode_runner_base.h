#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "game/driving/input/input_base.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/shell/game_mode_base.h"

namespace KRB::OnlineLevelStore {
class PublishedLevel;
}

namespace game {

class InputiPhone;
class UILightSimple;
class UITimerCountDown;
class UITrick;
enum class PauseMenuAction;

// Brings a truck to a halt, and keeps it there.
class InputPullUp final : public InputBase {
    void Press(CarController&, Pedals& ofTruck) override;
};

// Plays a level of the editor in one game mode, in a test drive or for real. It lies beside the GameModeData of that mode.
// The base leads through a run: the truck comes, cameras show the level, lights count down, the player drives, and a popup
// tells him how it went. A mode adds its rules at these steps.
class GameModeRunnerBase : public engine::Behaviour, public IRespawnMode {
public:
    template <class T> using Ref = engine::Ref<T>;
    enum class CloseMode { EndRun, Restart, MainMenu };
    enum class Phase { Idle, Showing, Countdown, Running, Over };

    struct IGameModeRunnerParameters {
        virtual ~IGameModeRunnerParameters() = default;
    };
    using Parameters = std::shared_ptr<const IGameModeRunnerParameters>;
    struct PlayMode {
        std::string Name;
        LanguageKey DisplayName;
        bool Enabled;
        GameModeRunnerBase::Parameters Parameters = nullptr;
    };

    static std::vector<GameModeRunnerBase*> All();  // in the order of their objects

    virtual GameModeData& Mode() const { return *Get<GameModeData>(); }
    std::string GamemodeTag() const { return Mode().GamemodeTag(); }
    LanguageKey ModeName() const { return Mode().DisplayName(); }
    virtual std::vector<PlayMode> GetPlayModes() const;
    virtual std::string RecordedMode() const;  // as replays name it: "Freestyle"
    void HideOtherModes() const;

    void Initialize(std::shared_ptr<PublishedLevel>, Parameters);  // without a level it is a test drive
    void Restart();
    void Stop();  // clears away all that it made, and tells nobody
    Phase CurrentPhase() const { return phase_; }

    engine::Event<CloseMode> OnEndGamemode;  // the player leaves. Whoever started the run then stops it
    engine::Event<> OnRestartGamemode;       // between two runs: the level is to be put back

    void Respawn() override;
    bool CanReloadTruck() const override { return phase_ == Phase::Running; }
    void OnTruckReloaded(CarController& fresh) override;
    void OnUpdate() override;

    static void Describe(engine::Type<GameModeRunnerBase>&);

protected:
    virtual const engine::Transform& StartPlace() const = 0;
    virtual bool HasCeremony() const { return true; }  // cameras and lights before the start
    virtual bool HasStartLights() const { return HasCeremony(); }
    virtual bool IsMatchHost() const { return false; }  // it starts the level's scripts itself; else mods run beside it

    virtual bool IsRace() const { return false; }  // time counts, and tricks don't

    // In the order of a run.
    virtual void OnInitialize() {}  // not again at a restart. It throws if the level can't be played so
    virtual void OnSetUp() {}       // the player's truck stands
    virtual void OnGo() {}
    virtual void OnRecording() {}  // never in a test drive
    virtual void OnRun() {}        // each frame
    virtual void OnTearDown() {}   // displays and trucks go by themselves

    void Finish(LanguageKey title, LanguageKey message, std::optional<int> score = {});  // points or ms; none: he failed
    void Leave(CloseMode);
    bool IsTestDrive() const { return !publishedLevel; }

    template <class T> T& CreateDisplay(const char* name) {
        return *CreateDisplayObject(name).template Get<T>();
    }  // "ui_trick"
    UITrick& CreateTrickDisplay();

    // Other trucks than the player's, without drivers. Fewer than places, if the game has no more.
    std::vector<Ref<CarController>> CreateOpponents(const std::vector<const engine::Transform*>& places, float power);
    void PrepareClock(UITimerCountDown&, int seconds, std::function<void()> timeUp);  // it starts with the run

    std::shared_ptr<PublishedLevel> publishedLevel;
    Parameters parameters;
    Ref<CarController> truck;
    std::shared_ptr<InputiPhone> driver;

private:
    engine::SceneObject& CreateDisplayObject(const char* name);
    void SetUp(bool showLevel);
    void SetUpTruck(CarController&);
    void CountDown();
    void Go();
    void StartMods();
    void ShowResult(LanguageKey title, LanguageKey message);
    engine::Task<> Watch(LanguageKey title, LanguageKey message);  // the replay; then the result is back
    void ShowRankedResult(LanguageKey title, LanguageKey message, std::optional<int> score);
    void OnPauseMenu(PauseMenuAction);

    Phase phase_ = Phase::Idle;
    Ref<CameraFlight> flight_;
    Ref<UILightSimple> lights_;
    Ref<UITrick> tricks_;
    Ref<UITimerCountDown> clock_;
    Ref<engine::SceneObject> result_;
    int seconds_ = 0;
    double wentAt_ = 0;
    engine::Subscription pauseTapped_, timeUp_;
    engine::Task<> restarting_, watching_;
    engine::Task<> SetUpAgain();
};

}  // namespace game
