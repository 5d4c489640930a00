#include "game/levels/objects/drag_strip.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/shader.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/colliders.h"

using namespace engine;

namespace game {

static constexpr float kStandsBelow = 3;  // m/s: a slower truck counts as standing
static constexpr double kStandsFor = 1;   // seconds that it must stand

float DragLine::TrackLength() const { return racingLine ? racingLine->Path().Length() : 0; }

// ---- Split times

void DragSplitsEntity::Light(Colour colour) {
    if (!material_) material_ = &Material::Create(*Assets::Load<Shader>("Unlit/CheckpointShader"));
    material_->Set(Property("_Color"), colour);
    for (const Ref<SceneObject>& light : lights)
        if (auto* renderer = light ? light->Get<MeshRenderer>() : nullptr) renderer->SetSharedMaterial(material_.Get());
}

void DragSplitsEntity::OnDestroy() { Destroy(material_.Get()); }

// ---- Staging

void StagingArea::OnAwake() {
    for (const bool allowed : {true, false})
        for (const Ref<Collider>& area : allowed ? allowedAreas : disallowedAreas)
            area->GetObject().Add<ColliderEvent>().onTriggerEnterEvent = [self = Ref(this), allowed](Collider&,
                                                                                                     Collider& other) {
                if (self) self->Entered(allowed, other);
            };
}

void StagingArea::Stage(TruckRoot& staging, std::function<void(TruckRoot&)> staged,
                        std::function<void(TruckRoot&, StagingError)> failed) {
    truck_ = &staging;
    onStagingStaged_ = std::move(staged);
    onStagingFailed_ = std::move(failed);
    waitingForStop_ = false;
    CancelCalls();
    Call(&StagingArea::Check, 1, 0.05);
}

void StagingArea::Entered(bool allowed, const Collider& other) {
    if (!truck_ || &other.GetTransform().Root() != &truck_->GetTransform().Root()) return;
    if (!allowed) Fail(StagingError::Disallowed);
    else if (!std::exchange(waitingForStop_, true)) timeStopped_ = Time::Now();
}

void StagingArea::Check() {
    if (!truck_ || !truck_->isInit || !onStagingFailed_) return CancelCalls();
    if (waitingForStop_) {
        if (std::max(Length(truck_->front->Velocity()), Length(truck_->back->Velocity())) > kStandsBelow)
            timeStopped_ = Time::Now();
        if (Time::Now() - timeStopped_ > kStandsFor && onStagingStaged_) {
            waitingForStop_ = false;
            std::exchange(onStagingStaged_, {})(*truck_);
        }
    }
    const auto tooFar = [&](const Ref<Collider>& area) {
        return Distance(truck_->GetTransform().Position(), area->GetTransform().Position()) > maxDistanceFromAllowed;
    };
    if (std::ranges::any_of(allowedAreas, tooFar)) Fail(StagingError::Distance);
}

void StagingArea::Fail(StagingError error) {
    if (const auto failed = std::exchange(onStagingFailed_, {})) failed(*truck_, error);
}

// ---- What templates set

void DragLine::Describe(Type<DragLine>& t) {
    t.Name("DragLine").Base<Behaviour>();
    t.Field("dragStart", &DragLine::dragStart);
    t.Field("racingLine", &DragLine::racingLine);
}

void DragSplitsEntity::Describe(Type<DragSplitsEntity>& t) {
    t.Name("DragSplitsEntity").Base<Behaviour>();
    t.Field("Lights", &DragSplitsEntity::lights);
}

void StagingArea::Describe(Type<StagingArea>& t) {
    t.Name("StagingArea").Base<Behaviour>();
    t.Field("allowedAreas", &StagingArea::allowedAreas);
    t.Field("disallowedAreas", &StagingArea::disallowedAreas);
    t.Field("maxDistanceFromAllowed", &StagingArea::maxDistanceFromAllowed);
}

}  // namespace game
