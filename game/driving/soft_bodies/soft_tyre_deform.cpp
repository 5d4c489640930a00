#include "game/driving/soft_bodies/soft_tyre_deform.h"

#include <algorithm>
#include <utility>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/render/graphics.h"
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
static constexpr float DepthCapFrac = 0.4f;          // the deepest dent, as a share of the rubber between rim and tread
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
    squash.wheel_ = &wheel;
    squash.renderer_ = renderer;
    squash.slot_ = slot;
    squash.SetEnabled(true);
}

void SoftTyreDeform::OnLateUpdate() {
    if (!wheel_ || !renderer_) return SetEnabled(false);
    const bool stands = !wheel_->broken && wheel_->contact.hasContact && wheel_->contact.onGroundDown;
    if (!stands && amount_ == 0) return;
    const float before =
        std::exchange(amount_, MoveTowards(amount_, stands, Time::Delta() * (stands ? RiseRate : FallRate)));
    if (const bool isDrawn = !Graphics::Facts().name.empty(); !isDrawn && amount_ == before) return;

    const Transform& tyre = renderer_->GetTransform();
    const auto with = [](Vec3 v, float fourth) { return Vec4{v.x, v.y, v.z, fourth}; };
    const float deepest = std::max(wheel_->radius - wheel_->rimRadius, 0.f) * DepthCapFrac;
    values_ = renderer_->Overrides(slot_);
    values_.Set(kAmount, amount_);
    values_.Set(kContact, with(tyre.PointToLocal(wheel_->contact.contactPoint), 0));
    values_.Set(kNormal, with(Normalise(tyre.DirectionToLocal(wheel_->contact.contactNormal)), deepest));
    values_.Set(kAxle, with(Normalise(tyre.DirectionToLocal(wheel_->right)), 0));
    renderer_->SetOverrides(values_, slot_);
}

void SoftTyreDeform::Describe(Type<SoftTyreDeform>& t) { t.Name("SoftTyreDeform").Base<Behaviour>(); }

}  // namespace game
