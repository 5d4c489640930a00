#include "game/replay/playback/level_changes.h"

#include <algorithm>
#include <unordered_set>

#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/breaking/prop_data.h"
#include "game/replay/recording/object_paths.h"

using namespace engine;

namespace game {

LevelChanges::LevelChanges(const ReplayRecording& recording) {
    if (recording.liveLevel) return;
    if (!recording.level) {
        FindUnrecordedLevelObjects();
    } else if (const auto current = ReplayLevelManifest::Capture(); current.fingerprint != recording.level->fingerprint) {
        removed_ = ReplayLevelManifest::Diff(*recording.level, current, levelAdded_);
    }
    KeepWhatIsDriven(recording);
    ShowAdded(false);
}

// Old recordings say nothing about their level, so everything that could have been hit may be different.
void LevelChanges::FindUnrecordedLevelObjects() {
    const auto add = [this](SceneObject& object) {
        if (!object.Get<TruckRoot>(Where::Above) && !std::ranges::count(levelAdded_, Ref(&object)))
            levelAdded_.push_back(&object);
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
    // Things that were switched off during the run have tracks as well, in which they never move, so those don't count.
    for (const ReplayTrack& track : recording.tracks)
        if (track.truck < 0 && (!recording.level || track.ticks.size() > 1)) mark(track.live.Get());
    for (const ReplayProp& prop : recording.props) mark(prop.live.Get());

    // Meshes that were switched off during the run are listed as well. Only the events tell which ones were hit.
    std::vector<bool> touched(recording.damageRefs.size(), !recording.level);
    for (const ReplayEvent& event : recording.events)
        if (IsDamageEvent(event.type)) touched[event.target] = true;
    for (std::size_t i = 0; i < touched.size(); i++)
        if (const ReplayDamageRef& ref = recording.damageRefs[i]; touched[i] && ref.truck < 0 && ref.live)
            mark(&ref.live->GetTransform());

    std::erase_if(levelAdded_, [&](const Ref<SceneObject>& object) { return driven.contains(object.Get()); });
}

void LevelChanges::ShowAdded(bool shown) {
    shown_ = shown;
    for (const Ref<SceneObject>& object : levelAdded_)
        if (object) object->SetActive(shown);
}

}  // namespace game
