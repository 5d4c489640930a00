#include "game/editor/entities/dynamic_prop_resetter.h"

#include <array>
#include <utility>

#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/framework/util/budgets.h"

using namespace engine;

namespace game {

static constexpr std::size_t kMostTouches = 100;  // other props that one may touch; in a real heap it touches a few dozen
static constexpr std::size_t kCrowd = 400;  // neighbours; among thousands, even counting those that one touches takes long
static std::size_t allTouches = 0;          // the sum for all loose props
static bool allHeld = false;

void DynamicPropResetter::OnAwake() {
    rigidbody_ = Get<Body>();
    if (!rigidbody_) return;
    rigidbody_->SetContinuous(true);  // or a truck would press it through the ground
    if (HasPhysics()) rigidbody_->SetKinematic(true);
    if (recordTransformOnAwake || !RuntimeEditorPlayMode::IsPlayModeActive()) RecordSoon().Forget();
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &DynamicPropResetter::OnPlayStateChanged);
    RuntimeEditorPlayMode::OnWantsToResetPlayModeChanges.Add(this, &DynamicPropResetter::OnResetRequested);
}

// Asked each time, since the switch may be changed long after the prop was made.
bool DynamicPropResetter::HasPhysics() const {
    const auto* physics = Get<IPhysicsSwitch>(Where::Above, Inactive::Include);
    return rigidbody_ && (!physics || physics->PhysicsEnabled());
}

Task<> DynamicPropResetter::RecordSoon() {
    co_await NextFrame(Life());  // until the code that made this prop has placed it
    // If it came from a file, it knows its place already, and something may have pushed it since.
    if (!hasRecord_) RecordTransformState();
}

void DynamicPropResetter::RecordTransformState() {
    originalPosition_ = GetTransform().LocalPosition();
    originalRotation_ = GetTransform().LocalRotation();
    hasRecord_ = true;
    if (resetOnRecord_) ForceResetProps(true);
}

void DynamicPropResetter::RestoreTransformState() {
    if (hasRecord_) GetTransform().SetLocalPose(originalPosition_, originalRotation_);
}

void DynamicPropResetter::Stop() {
    if (!rigidbody_->Kinematic()) rigidbody_->SetVelocity({}), rigidbody_->SetSpin({});
    SetLoose(false);
}

void DynamicPropResetter::ForceResetProps(bool restore) {
    if (networkControlled || !HasPhysics()) return;
    Stop();
    if (restore) RestoreTransformState();
    loosening_ = LoosenSoon();
}

Task<> DynamicPropResetter::LoosenSoon() {
    co_await NextPhysicsStep();
    if (!rigidbody_) co_return;
    SetLoose(true);
    if (!rigidbody_->Kinematic()) rigidbody_->Sleep();
}

// Lets the prop move only if it touches few others: the physics checks each moving thing against all that it touches, so
// large heaps would cost far too much.
void DynamicPropResetter::SetLoose(bool loose) {
    allTouches -= std::exchange(touches_, 0);
    loose = loose && !allHeld;
    const std::size_t touches = loose ? Touches() : 0;
    const bool canMove = touches < kMostTouches && Budgets::kTouches.Allows(allTouches + touches);
    if (canMove) allTouches += touches_ = touches;
    Get<Body>()->SetKinematic(!loose || !canMove);
}

std::size_t DynamicPropResetter::Touches() const {
    std::optional<Bounds> box;
    for (const Collider* solid : GetAll<Collider>(Where::Below))
        box ? box->Include(solid->WorldBounds()) : void(box = solid->WorldBounds());
    if (box && Physics::IsCrowded(*box, kCrowd)) return kMostTouches;
    std::array<Collider*, kMostTouches> room;
    return box ? Physics::Overlap(Volume::Box(box->centre, box->half), room, {.except = &GetObject()}).size() : 0;
}

void DynamicPropResetter::OnDestroy() { allTouches -= std::exchange(touches_, 0); }

void DynamicPropResetter::InvokeResetAll(bool restore, bool delayIfNoRecord) {
    for (DynamicPropResetter* prop : Find::All<DynamicPropResetter>(Inactive::Include)) {
        if (delayIfNoRecord && !prop->hasRecord_) prop->resetOnRecord_ = true;
        else prop->ForceResetProps(restore);
    }
    Physics::Sync();
}

bool DynamicPropResetter::AreAllHeld() { return allHeld; }

void DynamicPropResetter::HoldAll(bool held) {
    allHeld = held;
    for (DynamicPropResetter* prop : Find::All<DynamicPropResetter>(Inactive::Include)) {
        if (prop->rigidbody_) prop->OnPlayStateChanged(!held);
        if (!held) prop->ForceResetProps(false);
    }
}

void DynamicPropResetter::OnPlayStateChanged(bool playing) {
    if (playing) {
        if (!isPropRoot) RestoreTransformState();
        return RecordTransformState();
    }
    loosening_.Stop();
    if (HasPhysics()) Stop();
    RestoreTransformState();
}

void DynamicPropResetter::Describe(Type<DynamicPropResetter>& t) {
    t.Name("VYRGames.RuntimeEditor.DynamicPropResetter").Base<Behaviour>();
    t.Field("m_isPropRoot", &DynamicPropResetter::isPropRoot);
    t.Field("m_recordTransformOnAwake", &DynamicPropResetter::recordTransformOnAwake);
}

void Describe(Type<GamemodeLayer>& t) {
    using enum GamemodeLayer;
    t.Name("VYRGames.RuntimeEditor.GamemodeLayer").Flags().Storable();
    t.Value("None", None).Value("Freestyle", Freestyle).Value("Freeroam", Freeroam).Value("Drag", Drag);
    t.Value("FloorIsLava", FloorIsLava).Value("All", All);
}

}  // namespace game
