#include "game/driving/soft_bodies/soft_tyre_deform.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/wheels/wheel.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

static constexpr float RiseRate = 30, FallRate = 5;  // a second
static constexpr float DepthCapFrac = 0.4f;          // of the rubber between rim and tread
static const Property kAmount{"_SoftAmount"}, kContact{"_SoftContactOS"}, kNormal{"_SoftNormalOS"}, kAxle{"_SoftAxleOS"};

static int TreadSlot(const Renderer& tyre) {
    const Shader* const rim = Assets::Load<Shader>("Truck/Rim");
    const List<Material*> materials = tyre.SharedMaterials();
    const auto tread = std::ranges::find_if(materials, [&](const Material* material) {
        return material && material->Has(kAmount) && material->GetShader() != rim;
    });
    return tread == materials.end() ? -1 : int(tread - materials.begin());
}

void SoftTyreDeform::Attach(Wheel& wheel) {
    if (!wheel.tireModel || wheel.broken || Quality::Detail() < DetailQuality::High) return;
    auto* const renderer = wheel.tireModel->Get<MeshRenderer>(Where::Below);
    const int slot = renderer ? TreadSlot(*renderer) : -1;
    if (slot < 0) return;
    auto& squash = wheel.GetObject().GetOrAdd<SoftTyreDeform>();
    squash._wheel = &wheel;
    squash._renderer = renderer;
    squash._slot = slot;
    squash.SetEnabled(true);
}

void SoftTyreDeform::OnLateUpdate() {
    if (!_wheel || !_renderer) return SetEnabled(false);
    const bool stands = !_wheel->broken && _wheel->hasContact && _wheel->onGroundDown;
    if (!stands && _amount == 0) return;
    _amount = MoveTowards(_amount, stands, Time::Delta() * (stands ? RiseRate : FallRate));

    const Transform& tyre = _renderer->GetTransform();
    const auto with = [](Vec3 v, float fourth) { return Vec4{v.x, v.y, v.z, fourth}; };
    const float deepest = std::max(_wheel->radius - _wheel->rimRadius, 0.f) * DepthCapFrac;
    _values = _renderer->Overrides(_slot);
    _values.Set(kAmount, _amount);
    _values.Set(kContact, with(tyre.PointToLocal(_wheel->contactPoint), 0));
    _values.Set(kNormal, with(Normalise(tyre.DirectionToLocal(_wheel->contactNormal)), deepest));
    _values.Set(kAxle, with(Normalise(tyre.DirectionToLocal(_wheel->right)), 0));
    _renderer->SetOverrides(_values, _slot);
}

void SoftTyreDeform::Describe(Type<SoftTyreDeform>& t) { t.Name("SoftTyreDeform").Base<Behaviour>(); }

}  // namespace game
