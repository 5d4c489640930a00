#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "game/framework/platform/native_platform.h"

namespace game {

class GameModeBase;

// Starts the game, and owns the one mode that it is in. It lives in the scene "Game" and stays for the whole run.
// Source files: game_mode_start.cpp (up to the first mode), game_mode_machine.cpp (frames, pause, end),
// game_mode_switch.cpp (from one mode to the next).
class GameModeMachine final : public engine::Behaviour {
public:
    static GameModeMachine* Instance();  // nullptr: this scene has none

    bool startsGame = false;             // opens the save store and begins with the first mode by itself
    std::shared_ptr<GameModeBase> mode;  // during a switch already the next one
    NativePlatform nativePlatform;       // achievements, leaderboards, saved games

    // Makes the mode that the game begins in, and that it falls back to when another cannot be opened.
    std::function<std::shared_ptr<GameModeBase>()> homeMode;

    // The newest request wins: of several that wait, only the last is carried out. Ends when that has happened, or was
    // given up. Throws what the modes throw; the player has been told by then.
    engine::Task<> ChangeModeAsync(std::shared_ptr<GameModeBase> next);
    void SetMode(std::shared_ptr<GameModeBase> next);  // starts the same change without waiting for its end
    bool ChangingMode() const { return changingMode_; }
    // Whether the game is in this mode, and has finished loading it: "GameModeMainMenu"
    static bool IsIn(std::string_view typeName);

    // true: no mode is updated. So it is from the program's start until the first mode is loaded
    static inline bool loading = true;
    static inline bool loaded = false;                                                // the start-up has finished
    static inline constinit engine::Event<std::string> onLoading, onLoadingComplete;  // with the name of the next mode

    static inline bool onWinEvent = false;  // the player won the event that ended last

    // Stops game time, and tells every Pausable. The first form does not pause while the sprite menus take no input, as
    // during a switch; the second always does.
    static void Pause(bool pause);
    static void Pause(bool pause, bool pauseAnimations);
    static bool IsPaused() { return isPaused_; }

    static float GameplaySessionTime();  // seconds in races and the like, of the modes left so far
    static bool LowMemoryDevice();

    void OnAwake() override;
    void OnStart() override;
    void OnUpdate() override;
    void OnPhysics() override;
    void OnDestroy() override;
    void OnApplicationPause(bool paused) override;
    void OnApplicationQuit() override;

    static void Describe(engine::Type<GameModeMachine>&);

private:
    engine::Task<> StartGame();
    engine::Task<> StartServices();
    void SaveAll() const;
    engine::Task<> LeaveForGood();

    engine::Task<> Switch(std::shared_ptr<GameModeBase> next);
    engine::Task<> Leave(std::shared_ptr<GameModeBase> previous, std::shared_ptr<GameModeBase> next);
    engine::Task<> Enter(std::shared_ptr<GameModeBase> next, std::string previousName);
    void FallBack(const std::string& failedMode);

    static inline bool isPaused_ = false;

    bool started_ = false, changingMode_ = false;
    int modeChangeRequest_ = 0;
    float sessionGameplayTime_ = 0;
    double currentModeStartTime_ = 0;
    engine::Subscription sceneLoaded_, loggedIn_;
};

}  // namespace game
