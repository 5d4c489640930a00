#pragma once

#include <memory>
#include <string>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

namespace game {

class GameModeBase;

// Starts the game, and owns the one mode that it is in. It lives in the first scene and stays for the whole run.
// Source files: game_mode_machine.cpp (start, frames, pause), game_mode_switch.cpp (from one mode to the next).
class GameModeMachine final : public engine::Behaviour {
public:
    static GameModeMachine* Instance();  // nullptr: this scene has none

    bool startsGame = false;             // begins with the first mode by itself
    std::shared_ptr<GameModeBase> mode;  // during a switch already the next one

    // The newest request wins: of several that wait, only the last is carried out. Ends when that has happened, or was
    // given up. Throws what the modes throw.
    engine::Task<> ChangeModeAsync(std::shared_ptr<GameModeBase> next);
    void SetMode(std::shared_ptr<GameModeBase> next);  // the same, without waiting

    static inline bool Loading = true;  // no mode is updated; from the start of the program on
    static inline bool Loaded = false;  // the start-up has finished
    static inline constinit engine::Event<std::string> OnLoading, OnLoadingComplete;  // with the next mode's name

    static inline bool onWinEvent = false;  // the player won the event that ended last

    static void Pause(bool pause);  // stops game time, and tells every Pausable
    static bool IsPaused() { return isPaused; }

    static float GameplaySessionTime();  // seconds in races and the like, of the modes left so far

    void OnAwake() override;
    void OnStart() override;
    void OnUpdate() override;
    void OnPhysics() override;
    void OnDestroy() override;
    void OnApplicationPause(bool paused) override;
    void OnApplicationQuit() override;

    static void Describe(engine::Type<GameModeMachine>&);

private:
    struct Cover;

    engine::Task<> StartGame();
    engine::Task<> Switch(std::shared_ptr<GameModeBase> next);
    engine::Task<> Leave(std::shared_ptr<GameModeBase> previous, std::shared_ptr<GameModeBase> next);
    engine::Task<> Enter(std::shared_ptr<GameModeBase> next);

    static inline bool isPaused = false;

    bool started = false, changingMode = false;
    int modeChangeRequest = 0;
    float sessionGameplayTime = 0;
    double currentModeStartTime = 0;
};

}  // namespace game
