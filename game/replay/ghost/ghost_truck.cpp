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
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/driving/wheels/wheel.h"
#include "game/replay/playback/truck_poser.h"
#include "game/replay/recording/object_paths.h"
#include "game/replay/session/built_truck.h"

using namespace engine;

namespace game {

template <class... T> static void SwitchOffAll(const CarController& car) {
    const auto off = [](const auto& parts) {
        for (auto* part : parts) part->SetEnabled(false);
    };
    (off(car.GetAll<T>(Where::Below, Inactive::Include)), ...);
}

GhostTruck::GhostTruck(ReplayRecording::Shared recording, int truck, Transform& parent)
    : _recording(std::move(recording)),
      _truck(truck),
      _car(&BuildTruck(*_recording, truck, true)),
      _wheels(CornerWheels(*_car)) {
    _car->GetTransform().SetParent(&parent, Keep::World);
    MakeGhost();
    for (ReplayTrack& track : _recording->Tracks)
        track.Live =
            track.Truck == truck && track.PieceRef < 0 ? ResolveRelative(_car->GetTransform(), track.Path) : nullptr;
}

GhostTruck::~GhostTruck() {
    if (_car) Destroy(&_car->GetObject());
    for (const Ref<Material>& material : _materials) Destroy(material.Get());
}

CarController* GhostTruck::Car() const { return _car.Get(); }

void GhostTruck::MakeGhost() {
    _car->ReplayDriven = true;
    SwitchOffAll<Drivetrain, DamageController, Collider, DamageTarget, Wheel, AudioSource>(*_car);
    for (Body* body : _car->GetAll<Body>(Where::Below, Inactive::Include))
        body->SetKinematic(true), body->SetDetectsCollisions(false), body->SetInterpolated(false);
    const Material& ghostly = *Assets::Load<Material>("Shaders/Replay/ReplayGhost");
    for (Renderer* renderer : _car->GetAll<Renderer>(Where::Below, Inactive::Include))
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
        _materials.push_back(&veil);
    }
    renderer.SetSharedMaterials(veils);
    renderer.SetCastShadows(Shadows::Off);
    renderer.SetReceiveShadows(false);
    _renderers.push_back(&renderer);
}

void GhostTruck::Show(bool shown) {
    if (std::exchange(_shown, shown) == shown) return;
    for (const Ref<Renderer>& renderer : _renderers)
        if (renderer) renderer->SetEnabled(shown);
}

void GhostTruck::Pose(float time) const {
    if (!_car || !_shown) return;
    for (const ReplayTrack& track : _recording->Tracks) PoseTrack(*_recording, track, time);
    const ReplayTruck& data = _recording->Trucks[_truck];
    int sample;
    float fraction;
    if (!data.Index(*_recording, time, sample, fraction)) return;
    for (int corner = 0; corner < ReplayTruck::WheelCount; corner++)
        if (_wheels[corner]) PoseWheel(data, corner, *_wheels[corner], sample, fraction);
    _car->UpdateSuspension();
}

}  // namespace game
