#pragma once

#include <optional>

#include "engine/scene/behaviour.h"

namespace game {

class GameModeData;

// Says at the top of a mode's panel what the mode still lacks. It looks again after each edit.
class LacksRow final : public engine::Behaviour {
public:
    static void Create(GameModeData&, engine::SceneObject& panel);

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<LacksRow>&);

private:
    void LookAgain();
    void Show();

    engine::Ref<GameModeData> mode_;
    engine::Ref<engine::SceneObject> row_;
    std::optional<double> looksAt_;  // the unscaled time at which it looks again
};

}  // namespace game
