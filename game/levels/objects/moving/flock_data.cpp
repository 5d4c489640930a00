#include "game/levels/objects/moving/flock_data.h"

#include "engine/core/time.h"
#include "engine/physics/flock.h"
#include "game/levels/objects/data_component.h"

namespace game {

void FlockData::OnAwake() {
    PreviewedData::OnAwake();
    afterRun_.Do([this] { SendAway(); });
}

void FlockData::SendAway() {
    if (flock) flock->RemoveAll();
}

void FlockData::ApplyPropertyChanges() {
    if (std::exchange(previousFlockTypeKey_, flockTypeKey) == flockTypeKey) return;
    flock->RemoveAll();
    // a duplicated flock comes with copies of its birds
    for (Transform* copied : flock->GetTransform().Children()) Destroy(&copied->GetObject());
    flock->bird = (*flockPresets)[flockTypeKey].data.LoadPrefab(*this, "bird");
}

void FlockData::StepPreview() { flock->Step(Time::UnscaledDelta()); }
void FlockData::OnPreviewChanged(bool running) {
    if (!running) SendAway();
}

void FlockData::CreateControlsUI(SceneObject& parent) {
    PresetProperty(*this, "Flock Type", "m_flockTypeKey", flockPresets.Get(), parent);
    AddPreviewButtons(parent);
}

void FlockData::Describe(Type<FlockData>& t) {
    t.Name("VYRGames.RuntimeEditor.FlockData").Base<PreviewedData>().With(InspectableGroupingAttribute{"Flock"});
    t.Field("m_flockTypeKey", &FlockData::flockTypeKey).With(Saveable{"FlockType"});
    t.Field("m_flock", &FlockData::flock);
    t.Field("m_flockPresets", &FlockData::flockPresets);
}

}  // namespace game
