#include "game/levels/objects/effects/firework.h"

#include "engine/core/wait.h"
#include "engine/render/particles.h"
#include "engine/scene/instantiate.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/editor/play_mode.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/events/tagged_events.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/effects/firework_sound.h"
#include "game/levels/objects/tools/gizmos.h"
#include "game/shell/helpers/scene_helpers.h"

namespace VYRGames::RuntimeEditor {

using enum FireworkTriggerConditions;

std::vector<std::string> FireworkData::GetFireworkTriggerOptions() {
    return {"Vicinity",          "Overtime",        "Timer",
            "PointsCelebration", "ObjectCollision", "FireworkVicinityTrigger",
            "FreestyleStart",    "FreestyleEnd",    "PodiumFinish"};
}

void FireworkData::OnAwake() {
    boxCollider = gameObjectEntity ? gameObjectEntity->Get<BoxCollider>() : nullptr;
    if (boxCollider && defaultTriggerSize == Vec3{}) defaultTriggerSize = boxCollider->Size();
    fireworkType->ValidateKey(m_fireworkObjectKey, "Cone");
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &FireworkData::OnPlayModeChanged);
    RuntimeEditorPlayMode::OnWantsToResetPlayModeChanges.Add(this, &FireworkData::EndRun);
}

void FireworkData::OnEnableStateChanged(bool enabled) {
    if (enabled) return RegisterGizmo();
    UnregisterGizmo();
    hasTriggered = false;
}

// Or the timers of all runs would add up.
void FireworkData::EndRun() {
    StopRoutines();
    DisableFirework();
}

// ---- What it looks like

// The last two keys of its life take the colour.
static void ModifyFireworkColour(Colour colour, ParticleSystem& system) {
    std::vector<Gradient::ColourKey>& keys = system.Settings().colourOverLife.colours;
    for (std::size_t i = keys.size() - std::min<std::size_t>(keys.size(), 2); i < keys.size(); i++) keys[i].colour = colour;
}

void FireworkData::ApplyPropertyChanges() {
    const std::vector<std::string> conditions = GetFireworkTriggerOptions();
    const auto named = std::ranges::find(conditions, m_fireworkTriggerKey);
    fireworkTrigger = named == conditions.end() ? Vicinity : FireworkTriggerConditions(named - conditions.begin());
    if (boxCollider) boxCollider->SetSize(defaultTriggerSize * Vec3{m_triggerSize, 1, m_triggerSize});

    if (!currentFirework || previousFireworkObjectKey != m_fireworkObjectKey) ShowType();
    for (std::size_t i = 0; i < systems.size(); i++)
        ModifyFireworkColour(i == 0 ? baseColour : i == 1 ? trailColour : otherColour, *systems[i]);
}

void FireworkData::ShowType() {
    burning.Stop();
    hasTriggered = false;
    previousFireworkObjectKey = m_fireworkObjectKey;
    Transform& container = fireworkContainer->GetTransform();
    for (Transform* before : container.Children()) Destroy(&before->GetObject());
    currentFirework = &Instantiate(*(*fireworkType)[m_fireworkObjectKey].Data.baseComponent, &container);
    ParticleBudget::Cap(*currentFirework, MaxParticlesPerSystem);
    const List<ParticleSystem*> found = currentFirework->GetAll<ParticleSystem>(Where::Below, Inactive::Include);
    systems.assign(found.begin(), found.end());
}

// ---- When it goes off

void FireworkData::OnTriggerEnter(Collider& other) {
    game::CarController* const truck = game::TruckOf(other);
    if (truck) trucksInside.Enter(*truck, other);
    if (hasTriggered || !ActiveAndEnabled()) return;
    if (truck && fireworkTrigger == Vicinity) Fire();
    if (other.Trigger()) LinkTo(other.Get<FireworkData>(Where::Above));
}

void FireworkData::FireworkTrigger(const std::string& event) {
    const bool waitsForIt = fireworkTrigger != Vicinity && fireworkTrigger != FireworkVicinityTrigger;
    if (!waitsForIt || event != m_fireworkTriggerKey || !ActiveAndEnabled()) return;
    if (fireworkTrigger == Timer) StartRoutine(FireRepeatedly());
    else if (fireworkTrigger != ObjectCollision || !trucksInside.Empty()) Fire();
}

Task<> FireworkData::FireRepeatedly() {
    for (;;) {
        Fire();
        co_await GameSeconds(10);
    }
}

void FireworkData::LinkTo(FireworkData* hub) {
    if (isFireworkInVicinity || !hub || hub == this || hub->fireworkTrigger != FireworkVicinityTrigger) return;
    isFireworkInVicinity = true;
    hub->OnFireworkTriggered.Add(this, &FireworkData::HandleNearbyFireworkTriggered);
    hub->OnFireworkTriggered.Raise(*this);
}

void FireworkData::HandleNearbyFireworkTriggered(FireworkData& nearby) {
    if (&nearby != this && ActiveAndEnabled()) StartRoutine(Follow(&nearby));
}

Task<> FireworkData::Follow(Ref<FireworkData> nearby) {
    co_await GameSeconds(1);
    Fire();
    OnFireworkTriggered.Raise(*this);
    if (nearby) nearby->OnFireworkTriggered.Remove(this, &FireworkData::HandleNearbyFireworkTriggered);
}

// ---- Going off

void FireworkData::Fire() {
    Fired.Raise();
    burning.Stop();
    if (ActiveAndEnabled()) burning = StartRoutine(Burn(false));
}

void FireworkData::PreviewFirework() {
    burning.Stop();
    burning = StartRoutine(Burn(true));
}

Task<> FireworkData::Burn(bool preview) {
    if (systems.empty()) co_return;
    for (const Ref<ParticleSystem>& system : systems) system->Settings().realTime = preview;
    if (auto* sound = currentFirework->Get<FireworksParticleSoundSystem>()) sound->PlayFireworkSound();
    systems[0]->Stop(Living::Stay);
    systems[0]->Play();
    hasTriggered = !preview;
    while (std::ranges::any_of(systems, [](const auto& system) { return system->Playing(); })) co_await NextFrame();
    DisableFirework();
}

void FireworkData::DisableFirework() {
    if (!systems.empty()) systems[0]->Stop(Living::Go);
    hasTriggered = false;
}

// ---- In the editor

void FireworkData::PreviewEvent() { TaggedEventSystem::TaggedEvents::Invoke("FireworkTrigger", m_fireworkTriggerKey); }

void FireworkData::CreateControlsUI(SceneObject& parent) {
    if (systems.size() > 0) ColorProperty(*this, "Base Color", "baseColour", parent);
    if (systems.size() > 1) ColorProperty(*this, "Trail Color", "trailColour", parent);
    if (systems.size() > 2) ColorProperty(*this, "Sparks Color", "otherColour", parent);
    DropdownProperty(*this, "Trigger Type", "m_fireworkTriggerKey", GetFireworkTriggerOptions(), parent);
    DropdownProperty(*this, "Firework Type", "m_fireworkObjectKey", fireworkType->Keys(), parent);
    RangeProperty(*this, "Trigger Size", "m_triggerSize", 0.5f, 2, parent);
    Button(*this, "PreviewFirework", LanguageKey("Preview", "Preview"), parent);
    Button(*this, "PreviewEvent", LanguageKey("Preview Event", "Preview Event"), parent);
}

void FireworkData::OnDrawGizmo() {
    if (boxCollider && Selection::IsSelected(&GetObject()))
        game::DrawGuideBox(boxCollider->GetTransform(), boxCollider->Centre(), boxCollider->Size());
}

void FireworkData::Describe(Type<FireworkData>& t) {
    t.Name("VYRGames.RuntimeEditor.FireworkData").Base<BaseInspectableData>().With(InspectableGroupingAttribute{"Firework"});
    t.Field("baseColour", &FireworkData::baseColour).With(Saveable{"BaseColor"});
    t.Field("trailColour", &FireworkData::trailColour).With(Saveable{"TrailColor"});
    t.Field("otherColour", &FireworkData::otherColour).With(Saveable{"OtherColor"});
    t.Field("m_fireworkObjectKey", &FireworkData::m_fireworkObjectKey).With(Saveable{"fireworkKey"});
    t.Field("m_fireworkTriggerKey", &FireworkData::m_fireworkTriggerKey).With(Saveable{"fireworkTriggerKey"});
    t.Field("m_triggerSize", &FireworkData::m_triggerSize).With(Saveable{"triggerRange"});
    t.Field("fireworkType", &FireworkData::fireworkType);
    t.Field("gameObjectEntity", &FireworkData::gameObjectEntity);
    t.Field("fireworkContainer", &FireworkData::fireworkContainer);
    t.Field("defaultTriggerSize", &FireworkData::defaultTriggerSize);
    t.Method("FireworkTrigger", &FireworkData::FireworkTrigger);
    t.Method("PreviewFirework", &FireworkData::PreviewFirework);
    t.Method("PreviewEvent", &FireworkData::PreviewEvent);
}

}  // namespace VYRGames::RuntimeEditor
