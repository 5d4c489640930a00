#include "game/driving/failures/wheels/tyre_model.h"

#include "engine/assets/assets.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "game/driving/failures/truck_failure_utility.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static const Property CullId("_Cull");

std::optional<TyreModel> TyreModel::Of(const Wheel& wheel) {
    MeshRenderer* const renderer = wheel.tireModel ? wheel.tireModel->Get<MeshRenderer>(Where::Below) : nullptr;
    const MeshFilter* const filter = renderer ? renderer->Get<MeshFilter>() : nullptr;
    if (!filter || !filter->SharedMesh()) return {};

    const Shader *tyreShader = Assets::Load<Shader>("Truck/Tyre"), *rimShader = Assets::Load<Shader>("Truck/Rim");
    std::optional<int> tyre, rim, other;
    const auto materials = renderer->SharedMaterials();
    for (int slot = int(materials.size()); slot-- > 0;)  // backwards: the first of each kind counts
        if (const Shader* shader = materials[slot] ? materials[slot]->GetShader() : nullptr)
            (shader == tyreShader ? tyre : shader == rimShader ? rim : other) = slot;
    return TyreModel{*renderer, filter->SharedMesh()->Data(), tyre.value_or(other.value_or(0)), rim};
}

MeshData TyreModel::Tread() const {
    return TruckFailureUtility::Extract(mesh, TruckFailureUtility::IndicesOf(mesh, tyreSlot));
}

TyreDress::TyreDress(const TyreModel& model)
    : renderer_(&model.renderer),
      tyreSlot_(model.tyreSlot),
      rimSlot_(model.rimSlot),
      original_(model.renderer.SharedMaterial(model.tyreSlot)),
      restore_(KeepMaterials(model.renderer)) {}

Material* TyreDress::MakeMatchingDoubleSided(const Material* material) {
    if (!material) return nullptr;
    Material& copy = *created_.emplace_back(material->Copy());
    if (Shader* shader = copy.Has(CullId) ? nullptr : Assets::Load<Shader>("Damage/DoubleSidedTire"))
        copy.SetShader(*shader);
    copy.Set(CullId, 0);
    return &copy;
}

Material* TyreDress::Rubber() {
    if (!rubber_)
        rubber_ =
            MakeMatchingDoubleSided(original_ ? original_.Get() : Assets::Load<Material>("Damage/TireFlapDoubleSided"));
    return rubber_.Get();
}

void TyreDress::OpenTread() {
    if (renderer_) renderer_->SetSharedMaterial(Rubber(), tyreSlot_);
}

void TyreDress::HideTread() {
    if (renderer_) renderer_->SetSharedMaterial(Assets::Load<Material>("Damage/Invisible"), tyreSlot_);
}

void TyreDress::BareRim() {
    HideTread();
    if (!renderer_ || !rimSlot_ || rimSlot_ == tyreSlot_) return;
    if (const Material* rim = renderer_->SharedMaterial(*rimSlot_); rim && rim->Has(CullId))
        renderer_->SetSharedMaterial(MakeMatchingDoubleSided(rim), *rimSlot_);
}

Vec3 SmallestSpreadAxis(const MeshData& tread) {
    const Vec3 half = Bounds::Around(tread.points).half;
    return half.x <= half.y && half.x <= half.z ? Vec3::Right() : half.y <= half.z ? Vec3::Up() : Vec3::Forward();
}

}  // namespace game
