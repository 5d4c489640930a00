#pragma once

#include <optional>

#include "engine/core/task.h"
#include "engine/physics/body.h"
#include "game/editor/saving/scene_edit_data.h"

// What props keep of their physics. None of these has rows in the inspector.
namespace game {

// Lets the bodies of a prop begin at rest, whenever it is made or a run begins, and keeps its joints whole meanwhile.
class SleepOnAwake final : public engine::Behaviour, public IRestoreCallback {
public:
    void SleepAfterFrame() { Sleep().Forget(); }

    void OnRestore() override { SleepAfterFrame(); }
    void OnAwake() override { SleepAfterFrame(); }
    void OnStart() override;

    static constexpr int kOrder = 1;
    static void Describe(engine::Type<SleepOnAwake>&);

private:
    engine::Task<> Sleep();
    void OnPlayStateChanged(bool playing);
};

}  // namespace game
