#pragma once

#include <memory>
#include <string>

#include "engine/assets/data_asset.h"
#include "engine/core/cancel.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "game/framework/core/progress.h"

// A plain machine of modes, for tools and small programs. The game has a richer one of its own: game/shell.
namespace game::Modes {

class IGameMode {
public:
    virtual ~IGameMode() = default;

    engine::CancelSource cancellation;  // fires when the mode is left

    virtual std::string Name() const = 0;
    virtual engine::Task<> Load(ProgressEvent&) { return {}; }
    virtual void Open() {}
    virtual void Update() {}
    virtual void FixedUpdate() {}
    virtual void OnApplicationPause(bool paused) {}
    virtual void OnApplicationFocus(bool focus) {}
    virtual void OnApplicationQuit() {}
    virtual void Close() {}
    virtual engine::Task<> Unload() { return {}; }
};

class GameModeMachine final : public engine::Behaviour {
public:
    // Prepares the program, and names its first mode.
    class Bootstrap : public engine::DataAsset {
    public:
        virtual std::shared_ptr<IGameMode> GetStartupGameMode() = 0;
        virtual engine::Task<> Setup(ProgressEvent&) { return {}; }
        virtual void OnLoadStarted(IGameMode* previous, IGameMode& next, ProgressEvent&) {}
        virtual void OnLoadedCompleted(IGameMode* previous, IGameMode& next) {}

        static void Describe(engine::Type<Bootstrap>&);
    };

    using Tracker = std::shared_ptr<ProgressEvent>;

    engine::Ref<Bootstrap> bootstrap;
    std::shared_ptr<IGameMode> mode;  // during a switch, this is still the previous mode

    static GameModeMachine* Instance() { return instance_.Get(); }  // the first that was made; later ones end themselves
    // Doesn't wait, but returns a tracker of the progress. Throws during a switch.
    Tracker Load(std::shared_ptr<IGameMode>, Tracker = ProgressEvent::CreateTracker("GameModeLoad"));

    void OnAwake() override;
    void OnStart() override { Begin().Forget(); }
    void OnUpdate() override { Tell(&IGameMode::Update); }
    void OnPhysics() override { Tell(&IGameMode::FixedUpdate); }
    void OnApplicationPause(bool paused) override { Tell(&IGameMode::OnApplicationPause, paused); }
    void OnApplicationFocus(bool focus) override { Tell(&IGameMode::OnApplicationFocus, focus); }
    void OnApplicationQuit() override { Tell(&IGameMode::OnApplicationQuit); }
    static void Describe(engine::Type<GameModeMachine>&);

private:
    template <class... A> void Tell(void (IGameMode::*event)(A...), A... arguments) {
        if (const auto mode = this->mode; mode && opened_) (*mode.*event)(arguments...);
    }
    engine::Task<> Begin();
    engine::Task<> Switch(std::shared_ptr<IGameMode> current, std::shared_ptr<IGameMode> next, Tracker);

    static inline engine::Ref<GameModeMachine> instance_;

    bool isLoading_ = false, opened_ = false;
};

}  // namespace game::Modes
