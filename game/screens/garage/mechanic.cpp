#include "game/screens/garage/mechanic.h"

#include "engine/audio/source.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/render/light.h"
#include "engine/render/particles.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

static constexpr float kBent = 32, kHelmetUp = -85;  // degrees
static constexpr double kFlicker = 0.1;              // seconds

Task<> UIGarageAnimation::Work() {
    while (true) {
        co_await Tilt(man_, kBent, 0.8f);
        co_await Welding();
        co_await Tilt(man_, 0, 0.8f);
        co_await Tilt(helmet_, kHelmetUp, 0.4f);
        co_await GameSeconds(dice_.Range(1.f, 3.f));
        co_await Tilt(helmet_, 0, 0.7f);
    }
}

// Switches the light between bursts; each pause is as long as the burst before it.
Task<> UIGarageAnimation::Welding() {
    const double end = Time::Now() + dice_.Range(6, 13);
    for (float weldFor = dice_.Range(0.5f, 5.f); Time::Now() < end; weldFor = dice_.Range(0.3f, 2.f)) {
        bool weldBlue = true;
        for (const double over = std::min(Time::Now() + weldFor, end); Time::Now() < over; weldBlue = !weldBlue) {
            ShowArc(true, weldBlue);
            co_await GameSeconds(kFlicker);
        }
        ShowArc(false, false);
        co_await GameSeconds(std::clamp(end - Time::Now(), 0., double(weldFor)));
    }
}

Task<> UIGarageAnimation::Tilt(Ref<Transform> joint, float toDegrees, float seconds) {
    const Quat from = joint->LocalRotation(), to = Quat::Euler({toDegrees, 0, 0});
    for (float share = 0; share < 1;) {
        co_await NextFrame();
        share = Clamp01(share + Time::Delta() / seconds);
        joint->SetLocalRotation(Slerp(from, to, share * share * (3 - 2 * share)));
    }
}

void UIGarageAnimation::ShowArc(bool welding, bool weldBlue) const {
    light_->intensity = !welding ? 0.5f : weldBlue ? 2 : 4;
    flare_->SetActive(welding);
    flare_->GetTransform().SetLocalScale(Vec3::One() * (weldBlue ? 0.7f : 0.4f));
    if (spark_) spark_->Settings().emits = weldBlue;
    if (welding && !weldingSource_->IsPlaying()) weldingSource_->Play();
    if (!welding) weldingSource_->Stop();
}

void UIGarageAnimation::Describe(Type<UIGarageAnimation>& t) {
    t.Name("UIGarageAnimation").Base<Behaviour>();
    t.Field("man", &UIGarageAnimation::man_);
    t.Field("helmet", &UIGarageAnimation::helmet_);
    t.Field("spark", &UIGarageAnimation::spark_);
    t.Field("flare", &UIGarageAnimation::flare_);
    t.Field("light", &UIGarageAnimation::light_);
    t.Field("weldingSource", &UIGarageAnimation::weldingSource_);
}

}  // namespace game
