#include "game/replay/ghost/ghost_truck.h"

#include "engine/assets/assets.h"
#include "engine/audio/source.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/render/skinned.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/parts/fittings.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/replay/playback/truck_poser.h"
#include "game/replay/recording/object_paths.h"
#include "game/replay/session/built_truck.h"

using namespace engine;

namespace game {

template <class... T> static void SwitchOffAll(const TruckRoot& car) {
    const auto off = [](const auto& parts) {
        for (auto* part : parts) part->SetEnabled(false);
    };
    (off(car.GetAll<T>(Where::Below, Inactive::Include)), ...);
}

GhostTruck::GhostTruck(ReplayRecording::Shared recording, int truck, Transform& parent)
    : recording_(std::move(recording)),
      truck_(truck),
      car_(&BuildTruck(*recording_, truck, true)),
      wheels_(CornerWheels(*car_)) {
    car_->GetTransform().SetParent(&parent, Keep::World);
    MakeGhost();
    for (ReplayTrack& track : recording_->tracks)
        track.live =
            track.truck == truck && track.pieceRef < 0 ? ResolveRelative(car_->GetTransform(), track.path) : nullptr;
}

GhostTruck::~GhostTruck() {
    if (car_) Destroy(&car_->GetObject());
    for (const Ref<Material>& material : materials_) Destroy(material.Get());
}

TruckRoot* GhostTruck::Car() const { return car_.Get(); }

void GhostTruck::MakeGhost() {
    car_->replayDriven = true;
    SwitchOffAll<Drivetrain, DamageController, Collider, DamageTarget, Wheel, AudioSource, TruckShadow>(*car_);
    for (Body* body : car_->GetAll<Body>(Where::Below, Inactive::Include))
        body->SetKinematic(true), body->SetDetectsCollisions(false), body->SetInterpolated(false);
    const Material& ghostly = *Assets::Load<Material>("Shaders/Replay/ReplayGhost");
    for (Renderer* renderer : car_->GetAll<Renderer>(Where::Below, Inactive::Include))
        if (renderer->Enabled() && (dynamic_cast<MeshRenderer*>(renderer) || dynamic_cast<SkinnedMeshRenderer*>(renderer)))
            Veil(*renderer, ghostly);
}

void GhostTruck::Veil(Renderer& renderer, const Material& ghostly) {
    const Property MainTex("_MainTex"), MainTex1("_MainTex1");
    std::vector<Material*> veils;
    for (const Material* own : renderer.SharedMaterials()) {
        Material& veil = ghostly.Copy();
        Texture* const albedo = own ? own->Get<Texture*>(MainTex) : nullptr;
        if (Texture* picture = albedo || !own ? albedo : own->Get<Texture*>(MainTex1)) veil.Set(MainTex, picture);
        veils.push_back(&veil);
        materials_.push_back(&veil);
    }
    renderer.SetSharedMaterials(veils);
    renderer.SetCastShadows(Shadows::Off);
    renderer.SetReceiveShadows(false);
    renderers_.push_back(&renderer);
}

void GhostTruck::Show(bool shown) {
    if (std::exchange(shown_, shown) == shown) return;
    for (const Ref<Renderer>& renderer : renderers_)
        if (renderer) renderer->SetEnabled(shown);
}

void GhostTruck::Pose(float time) const {
    if (!car_ || !shown_) return;
    for (const ReplayTrack& track : recording_->tracks) PoseTrack(*recording_, track, time);
    const ReplayTruck& data = recording_->trucks[truck_];
    int sample;
    float fraction;
    if (!data.Index(*recording_, time, sample, fraction)) return;
    for (int corner = 0; corner < ReplayTruck::WheelCount; corner++)
        if (wheels_[corner]) PoseWheel(data, corner, *wheels_[corner], sample, fraction);
    car_->UpdateSuspension();
}

}  // namespace game
