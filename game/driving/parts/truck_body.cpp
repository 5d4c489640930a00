#include "game/driving/parts/truck_body.h"

#include "engine/assets/assets.h"
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/render/shader.h"
#include "engine/types/type.h"
#include "game/driving/cameras/camera_pivot.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/parts/materials.h"

using namespace engine;

namespace game {

void TruckBody::ExhaustAction(bool on) {
    exhaustActionState = on;
    onExhaustAction.Raise(on);
}

void TruckBody::FadeBody(bool hidden) {
    if (std::exchange(fadeHidden_, hidden) == hidden) return;
    fadeRoutine_.Stop();
    fadeRoutine_ = StartRoutine(Fade(hidden ? 0 : 1));
}

Task<> TruckBody::Fade(float target) {
    static const Property _FadeAmount{"_FadeAmount"};
    if (fadeRenderers_.empty()) BeginFade();
    if (fadeRenderers_.empty()) co_return;
    while (!Near(fadeValue_, target)) {
        fadeValue_ = MoveTowards(fadeValue_, target, Time::Delta() / FadeDuration);
        const float eased = fadeValue_ * fadeValue_ * (3 - 2 * fadeValue_);
        for (const Fading& piece : fadeRenderers_)
            for (const Ref<Material>& instance : piece.instances)
                if (instance) instance->Set(_FadeAmount, eased);
        co_await NextFrame();
    }
    EndFade(target > 0);
}

// A copy that can fade. Paint takes the fade shader; glass and trim keep their own look and come and go with it.
static Material* FadingCopy(const Material* original, Shader* fadeShader) {
    static const Property _FadeAmount{"_FadeAmount"};
    if (!original) return nullptr;
    Material& copy = original->Copy();
    if (fadeShader && !copy.Has(_FadeAmount)) copy.SetShader(*fadeShader);
    return &copy;
}

void TruckBody::BeginFade() {
    Shader* const fadeShader = Assets::Load<Shader>("Truck/BodyFade");
    if (!fadeShader) fadeValue_ = fadeHidden_ ? 0 : 1;
    for (const DamageTarget* target : GetAll<DamageTarget>(Where::Below, Inactive::Include)) {
        Renderer* const renderer = target->Get<MeshRenderer>();
        if (!renderer) continue;
        Fading& piece = fadeRenderers_.emplace_back(renderer, WornBy(*renderer));
        for (const Ref<Material>& original : piece.originals)
            piece.instances.push_back(FadingCopy(original.Get(), fadeShader));
        Wear(*renderer, piece.instances);
        renderer->SetEnabled(true);
    }
}

void TruckBody::EndFade(bool visible) {
    for (const Fading& piece : std::exchange(fadeRenderers_, {})) {
        for (const Ref<Material>& instance : piece.instances) Destroy(instance.Get());
        if (!piece.renderer) continue;
        Wear(*piece.renderer, piece.originals);
        piece.renderer->SetEnabled(visible);
    }
}

void TruckBody::OnDestroy() { EndFade(!fadeHidden_); }

void TruckBody::Describe(Type<TruckBody>& t) {
    t.Name("TruckBody").Base<Behaviour>();
    t.Field("onTruckAction", &TruckBody::onTruckAction);
    t.Field("onExhaustAction", &TruckBody::onExhaustAction);
    t.Field("onPatrolLightAction", &TruckBody::onPatrolLightAction);
    t.Field("onTruckActionEnabled", &TruckBody::onTruckActionEnabled);
    t.Field("onExhaustActionEnabled", &TruckBody::onExhaustActionEnabled);
    t.Field("onPatrolLightActionEnabled", &TruckBody::onPatrolLightActionEnabled);
    t.Field("actionMaterial", &TruckBody::actionMaterial);
    t.Field("bonnetPivot", &TruckBody::bonnetPivot);
    t.Field("cockpitPivot", &TruckBody::cockpitPivot);
    t.Field("donutPivot", &TruckBody::donutPivot);
    t.Field("orbitPivot", &TruckBody::orbitPivot);
    t.Method("FireAction", &TruckBody::FireAction).Takes({"on"});
    t.Method("ExhaustAction", &TruckBody::ExhaustAction).Takes({"on"});
    t.Method("PatrolLightAction", &TruckBody::PatrolLightAction).Takes({"on"});
    t.Method("FadeBody", &TruckBody::FadeBody).Takes({"hidden"});
}

}  // namespace game
