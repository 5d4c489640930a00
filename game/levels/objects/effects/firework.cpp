#include "game/levels/objects/effects/firework.h"

#include "engine/core/wait.h"
#include "engine/render/particles.h"
#include "engine/scene/instantiate.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/play_mode.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/events/tagged_events.h"
#include "game/levels/objects/data_component.h"
#include "game/levels/objects/effects/firework_sound.h"
#include "game/levels/objects/tools/gizmos.h"
#include "game/shell/helpers/scene_helpers.h"

namespace game {

using enum FireworkTriggerConditions;

std::vector<std::string> FireworkData::GetFireworkTriggerOptions() {
    return {"Vicinity",          "Overtime",        "Timer",
            "PointsCelebration", "ObjectCollision", "FireworkVicinityTrigger",
            "FreestyleStart",    "FreestyleEnd",    "PodiumFinish"};
}

void FireworkData::OnAwake() {
    boxCollider_ = gameObjectEntity ? gameObjectEntity->Get<BoxCollider>() : nullptr;
    if (boxCollider_ && defaultTriggerSize == Vec3{}) defaultTriggerSize = boxCollider_->Size();
    fireworkType->ValidateKey(fireworkObjectKey, "Cone");
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &FireworkData::OnPlayModeChanged);
    RuntimeEditorPlayMode::OnWantsToResetPlayModeChanges.Add(this, &FireworkData::EndRun);
}

void FireworkData::OnEnableStateChanged(bool enabled) {
    if (enabled) return RegisterGizmo();
    UnregisterGizmo();
    hasTriggered_ = false;
}

// Stops the timers, or those of all runs would add up.
void FireworkData::EndRun() {
    StopRoutines();
    DisableFirework();
}

// ---- What it looks like

// Gives the colour to the last two keys of a particle's life.
static void ModifyFireworkColour(Colour colour, ParticleSystem& system) {
    std::vector<Gradient::ColourKey>& keys = system.Settings().colourOverLife.colours;
    for (std::size_t i = keys.size() - std::min<std::size_t>(keys.size(), 2); i < keys.size(); i++) keys[i].colour = colour;
}

void FireworkData::ApplyPropertyChanges() {
    const std::vector<std::string> conditions = GetFireworkTriggerOptions();
    const auto named = std::ranges::find(conditions, fireworkTriggerKey);
    fireworkTrigger_ = named == conditions.end() ? Vicinity : FireworkTriggerConditions(named - conditions.begin());
    if (boxCollider_) boxCollider_->SetSize(defaultTriggerSize * Vec3{triggerSize, 1, triggerSize});

    if (!currentFirework_ || previousFireworkObjectKey_ != fireworkObjectKey) ShowType();
    for (std::size_t i = 0; i < systems_.size(); i++)
        ModifyFireworkColour(i == 0 ? baseColour : i == 1 ? trailColour : otherColour, *systems_[i]);
}

void FireworkData::ShowType() {
    burning_.Stop();
    hasTriggered_ = false;
    previousFireworkObjectKey_ = fireworkObjectKey;
    Transform& container = fireworkContainer->GetTransform();
    for (Transform* before : container.Children()) Destroy(&before->GetObject());
    currentFirework_ = &Instantiate(*(*fireworkType)[fireworkObjectKey].data.baseComponent, &container);
    ParticleBudget::Cap(*currentFirework_, MaxParticlesPerSystem);
    const List<ParticleSystem*> found = currentFirework_->GetAll<ParticleSystem>(Where::Below, Inactive::Include);
    systems_.assign(found.begin(), found.end());
}

// ---- When it goes off

void FireworkData::OnTriggerEnter(Collider& other) {
    TruckRoot* const truck = TruckOf(other);
    if (truck) trucksInside_.Enter(*truck, other);
    if (hasTriggered_ || !ActiveAndEnabled()) return;
    if (truck && fireworkTrigger_ == Vicinity) Fire();
    if (other.Trigger()) LinkTo(other.Get<FireworkData>(Where::Above));
}

void FireworkData::FireworkTrigger(const std::string& event) {
    const bool waitsForIt = fireworkTrigger_ != Vicinity && fireworkTrigger_ != FireworkVicinityTrigger;
    if (!waitsForIt || event != fireworkTriggerKey || !ActiveAndEnabled()) return;
    if (fireworkTrigger_ == Timer) StartRoutine(FireRepeatedly());
    else if (fireworkTrigger_ != ObjectCollision || !trucksInside_.Empty()) Fire();
}

Task<> FireworkData::FireRepeatedly() {
    for (;;) {
        Fire();
        co_await GameSeconds(10);
    }
}

void FireworkData::LinkTo(FireworkData* hub) {
    if (isFireworkInVicinity_ || !hub || hub == this || hub->fireworkTrigger_ != FireworkVicinityTrigger) return;
    isFireworkInVicinity_ = true;
    hub->onFireworkTriggered.Add(this, &FireworkData::HandleNearbyFireworkTriggered);
    hub->onFireworkTriggered.Raise(*this);
}

void FireworkData::HandleNearbyFireworkTriggered(FireworkData& nearby) {
    if (&nearby != this && ActiveAndEnabled()) StartRoutine(Follow(&nearby));
}

Task<> FireworkData::Follow(Ref<FireworkData> nearby) {
    co_await GameSeconds(1);
    Fire();
    onFireworkTriggered.Raise(*this);
    if (nearby) nearby->onFireworkTriggered.Remove(this, &FireworkData::HandleNearbyFireworkTriggered);
}

// ---- Going off

void FireworkData::Fire() {
    fired.Raise();
    burning_.Stop();
    if (ActiveAndEnabled()) burning_ = StartRoutine(Burn(false));
}

void FireworkData::PreviewFirework() {
    burning_.Stop();
    burning_ = StartRoutine(Burn(true));
}

Task<> FireworkData::Burn(bool preview) {
    if (systems_.empty()) co_return;
    for (const Ref<ParticleSystem>& system : systems_) system->Settings().realTime = preview;
    if (auto* sound = currentFirework_->Get<FireworksParticleSoundSystem>()) sound->PlayFireworkSound();
    systems_[0]->Stop(Living::Stay);
    systems_[0]->Play();
    hasTriggered_ = !preview;
    while (std::ranges::any_of(systems_, [](const auto& system) { return system->Playing(); })) co_await NextFrame();
    DisableFirework();
}

void FireworkData::DisableFirework() {
    if (!systems_.empty()) systems_[0]->Stop(Living::Go);
    hasTriggered_ = false;
}

// ---- In the editor

void FireworkData::PreviewEvent() { TaggedEvents::Invoke("FireworkTrigger", fireworkTriggerKey); }

void FireworkData::CreateControlsUI(SceneObject& parent) {
    if (systems_.size() > 0) ColorProperty(*this, "Base Color", "baseColour", parent);
    if (systems_.size() > 1) ColorProperty(*this, "Trail Color", "trailColour", parent);
    if (systems_.size() > 2) ColorProperty(*this, "Sparks Color", "otherColour", parent);
    DropdownProperty(*this, "Trigger Type", "m_fireworkTriggerKey", GetFireworkTriggerOptions(), parent);
    DropdownProperty(*this, "Firework Type", "m_fireworkObjectKey", fireworkType->Keys(), parent);
    RangeProperty(*this, "Trigger Size", "m_triggerSize", 0.5f, 2, parent);
    Button(*this, "PreviewFirework", LanguageKey("Preview", "Preview"), parent);
    Button(*this, "PreviewEvent", LanguageKey("Preview Event", "Preview Event"), parent);
}

void FireworkData::OnDrawGizmo() {
    if (boxCollider_ && Selection::IsSelected(&GetObject()))
        DrawGuideBox(boxCollider_->GetTransform(), boxCollider_->Centre(), boxCollider_->Size());
}

void FireworkData::Describe(Type<FireworkData>& t) {
    t.Name("VYRGames.RuntimeEditor.FireworkData").Base<BaseInspectableData>().With(InspectableGroupingAttribute{"Firework"});
    t.Field("baseColour", &FireworkData::baseColour).With(Saveable{"BaseColor"});
    t.Field("trailColour", &FireworkData::trailColour).With(Saveable{"TrailColor"});
    t.Field("otherColour", &FireworkData::otherColour).With(Saveable{"OtherColor"});
    t.Field("m_fireworkObjectKey", &FireworkData::fireworkObjectKey).With(Saveable{"fireworkKey"});
    t.Field("m_fireworkTriggerKey", &FireworkData::fireworkTriggerKey).With(Saveable{"fireworkTriggerKey"});
    t.Field("m_triggerSize", &FireworkData::triggerSize).With(Saveable{"triggerRange"});
    t.Field("fireworkType", &FireworkData::fireworkType);
    t.Field("gameObjectEntity", &FireworkData::gameObjectEntity);
    t.Field("fireworkContainer", &FireworkData::fireworkContainer);
    t.Field("defaultTriggerSize", &FireworkData::defaultTriggerSize);
    t.Method("FireworkTrigger", &FireworkData::FireworkTrigger);
    t.Method("PreviewFirework", &FireworkData::PreviewFirework);
    t.Method("PreviewEvent", &FireworkData::PreviewEvent);
}

}  // namespace game
