#include "game/screens/collection/truck_studio.h"

#include <cmath>

#include "engine/assets/assets.h"
#include "engine/render/camera.h"
#include "engine/render/light.h"
#include "engine/render/render_texture.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "game/data/records/truck_asset.h"
#include "game/driving/upgrades/truck_upgrades.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/tyre_shape.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/rendering/eclipse.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/screens/garage/garage_view.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

static constexpr float kFieldOfView = 25;

// Each studio has a place of its own, far below any arena.
static Vec3 NextPlace() {
    static int made = 0;
    return {float(made++ % 8) * 100, -1000, 0};
}

Task<> TruckStudio::Prepare(TruckAsset asset) {
    co_await Assets::LoadLater<SceneObject>("Chassis/" + asset.chassis);
    co_await Assets::LoadLater<SceneObject>("Body/" + asset.body);
}

TruckStudio::TruckStudio(const TruckAsset& asset, bool stock)
    : truck_(&Generator::Trucks::Create(
          "truck_list_selection_" + std::to_string(asset.oid), asset, NextPlace(), {},
          {.id = asset.index, .isUIPreview = true, .trackForCleanup = false, .customised = !stock})) {
    truck_->truckUpgrades->Initialise();
    truck_->UpdateSuspension();
    const int layer = engine::Layers::Index("Studio");  // a layer that touches nothing
    for (const Transform* part : truck_->GetAll<Transform>(Where::Below, Inactive::Include))
        part->GetObject().SetLayer(layer);
    for (const Wheel* wheel : truck_->GetAll<Wheel>(Where::Below))
        if (const SceneObject* tyre = wheel->shape->TyreMeshObject())
            MaterialPropertyBlockPool::Get(tyre->Get<Renderer>())->Set(Property("_Dusty"), 0.05f);

    camera_ = &SceneObject::Create("TruckStudio").Add<Camera>();
    camera_->SetEnabled(false);
    camera_->SetMask(1u << layer);
    camera_->SetClearing(ClearWith::Colour);
    camera_->SetBackground({0.1f, 0.08f, 0.07f, 0});
    camera_->SetFieldOfView(kFieldOfView);
    camera_->SetNear(1);
    camera_->SetFar(60);

    light_ = &SceneObject::Create("Light", &camera_->GetTransform()).Add<Light>();
    light_->SetEnabled(false);
    light_->kind = LightKind::Sun;
    light_->tint = {1, 0.98f, 0.96f};
    light_->intensity = 1.6f;
    light_->GetTransform().SetLocalEulerAngles({38, 30, 0});
}

TruckStudio::~TruckStudio() {
    if (truck_) truck_->GetObject().SetActive(false);
    Generator::Trucks::Remove(truck_.Get(), false);
    if (camera_) Destroy(&camera_->GetObject());
}

TruckRoot* TruckStudio::Truck() const { return truck_.Get(); }

void TruckStudio::Draw(RenderTexture& picture, const View& view) const {
    const auto bounds = truck_ && camera_ ? SolidBounds(truck_->GetObject()) : std::nullopt;
    if (!bounds) return;
    const float aspect = float(picture.Width()) / float(picture.Height());
    const float reach = Length(Vec2{bounds->half.x, bounds->half.z});
    const float halfHeight = std::max(bounds->half.y + 0.2f * reach, reach / aspect);
    const float distance = halfHeight / std::tan(kFieldOfView / 2 * kRadians) / view.zoom;
    const Quat turn = Quat::Euler({view.pitch, view.yaw, 0});
    camera_->GetTransform().SetPose(bounds->centre - Vec3::Up() * 0.15f + turn * Vec3{0, 0, -distance}, turn);
    camera_->SetTarget(&picture);

    const Ambient shade = std::exchange(Lighting::Sky(), {{0.74f, 0.77f, 0.85f}, {0.62f, 0.6f, 0.6f}, {0.4f, 0.34f, 0.3f}});
    const Fog fog = std::exchange(Lighting::Haze(), {.colour = Colour::White()});
    const Eclipse others;
    light_->SetEnabled(true);
    camera_->Draw();
    light_->SetEnabled(false);
    Lighting::Sky() = shade;
    Lighting::Haze() = fog;
}

}  // namespace game
