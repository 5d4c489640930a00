#include "game/levels/objects/moving/flock_data.h"

#include "engine/core/time.h"
#include "engine/physics/flock.h"
#include "game/levels/objects/data_component.h"

namespace VYRGames::RuntimeEditor {

void FlockData::ApplyPropertyChanges() {
    if (std::exchange(previousFlockTypeKey, m_flockTypeKey) == m_flockTypeKey) return;
    m_flock->RemoveAll();
    for (Transform* copied : m_flock->GetTransform().Children()) Destroy(&copied->GetObject());  // with a duplicate
    m_flock->bird = (*m_flockPresets)[m_flockTypeKey].Data.LoadPrefab(*this, "bird");
}

void FlockData::StepPreview() { m_flock->Step(Time::UnscaledDelta()); }

void FlockData::CreateControlsUI(SceneObject& parent) {
    PresetProperty(*this, "Flock Type", "m_flockTypeKey", m_flockPresets.Get(), parent);
    AddPreviewButtons(parent);
}

void FlockData::Describe(Type<FlockData>& t) {
    t.Name("VYRGames.RuntimeEditor.FlockData").Base<PreviewedData>().With(InspectableGroupingAttribute{"Flock"});
    t.Field("m_flockTypeKey", &FlockData::m_flockTypeKey).With(Saveable{"FlockType"});
    t.Field("m_flock", &FlockData::m_flock);
    t.Field("m_flockPresets", &FlockData::m_flockPresets);
}

}  // namespace VYRGames::RuntimeEditor
