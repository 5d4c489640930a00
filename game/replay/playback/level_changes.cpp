#include "game/replay/playback/level_changes.h"

#include <algorithm>
#include <unordered_set>

#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/levels/objects/breaking/prop_data.h"
#include "game/replay/recording/object_paths.h"

using namespace engine;

namespace game {

LevelChanges::LevelChanges(const ReplayRecording& recording) {
    if (recording.LiveLevel) return;
    if (!recording.Level) {
        FindUnrecordedLevelObjects();
    } else if (const auto current = ReplayLevelManifest::Capture(); current.Fingerprint != recording.Level->Fingerprint) {
        _removed = ReplayLevelManifest::Diff(*recording.Level, current, _levelAdded);
    }
    KeepWhatIsDriven(recording);
    ShowAdded(false);
}

// Old files say nothing of their level: all that could have been hit is suspect.
void LevelChanges::FindUnrecordedLevelObjects() {
    const auto add = [this](SceneObject& object) {
        if (!object.Get<CarController>(Where::Above) && !std::ranges::count(_levelAdded, Ref(&object)))
            _levelAdded.push_back(&object);
    };
    for (const DamageTarget* target : Find::All<DamageTarget>()) {
        const auto* prop = target->Get<DamageTargetData>(Where::Above);
        add(prop ? prop->GetObject() : target->GetObject());
    }
    for (const Body* body : Find::All<Body>())
        if (IsLevelScene(body->GetObject().InScene()) && body->Get<Renderer>(Where::Below)) add(body->GetObject());
}

void LevelChanges::KeepWhatIsDriven(const ReplayRecording& recording) {
    std::unordered_set<const SceneObject*> driven;
    const auto mark = [&](const Transform* place) {
        while (place && driven.insert(&place->GetObject()).second) place = place->Parent();
    };
    // What was switched off during the run has tracks too, in which it never moves.
    for (const ReplayTrack& track : recording.Tracks)
        if (track.Truck < 0 && (!recording.Level || track.Ticks.size() > 1)) mark(track.Live.Get());
    for (const ReplayProp& prop : recording.Props) mark(prop.Live.Get());

    // Meshes that were switched off during the run have references too. Only events tell them from those that were there.
    std::vector<bool> touched(recording.DamageRefs.size(), !recording.Level);
    for (const ReplayEvent& event : recording.Events)
        if (IsDamageEvent(event.Type)) touched[event.Target] = true;
    for (std::size_t i = 0; i < touched.size(); i++)
        if (const ReplayDamageRef& ref = recording.DamageRefs[i]; touched[i] && ref.Truck < 0 && ref.Live)
            mark(&ref.Live->GetTransform());

    std::erase_if(_levelAdded, [&](const Ref<SceneObject>& object) { return driven.contains(object.Get()); });
}

void LevelChanges::ShowAdded(bool shown) {
    _shown = shown;
    for (const Ref<SceneObject>& object : _levelAdded)
        if (object) object->SetActive(shown);
}

}  // namespace game
