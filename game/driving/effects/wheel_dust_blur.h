#pragma once

#include "engine/core/event.h"
#include "engine/render/commands.h"
#include "engine/scene/behaviour.h"

namespace game {

// On a camera: draws what wheels throw up into its picture. Clouds are drawn at half its size and blurred, gobs and grass
// sharp. While there is nothing to draw it costs nothing.
class WheelDustBlur final : public engine::Behaviour {
public:
    static constexpr float ResolutionScale = 0.5f;

    float blurSize = 2.5f;

    bool Attached() const { return attached_; }

    void OnEnable() override;
    void OnDisable() override { Attach(false); }
    void OnPreCull() override;

    static void Describe(engine::Type<WheelDustBlur>&);

private:
    void Attach(bool);
    void RecordClouds();

    static inline engine::Ref<engine::Material> blurMat_;

    engine::Ref<engine::Camera> cam_;
    engine::Commands cb_;
    engine::Subscription detailApplied_;
    bool attached_ = false;
};

}  // namespace game
