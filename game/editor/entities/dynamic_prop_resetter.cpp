#include "game/editor/entities/dynamic_prop_resetter.h"

#include "engine/physics/physics.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"

using namespace engine;

namespace game {

void DynamicPropResetter::OnAwake() {
    rigidbody_ = Get<Body>();
    if (!rigidbody_) return;
    if (HasPhysics()) rigidbody_->SetKinematic(true);
    if (recordTransformOnAwake || !RuntimeEditorPlayMode::IsPlayModeActive()) RecordSoon().Forget();
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &DynamicPropResetter::OnPlayStateChanged);
    RuntimeEditorPlayMode::OnWantsToResetPlayModeChanges.Add(this, &DynamicPropResetter::OnResetRequested);
}

// Asked each time: the switch may be turned long after the prop was made.
bool DynamicPropResetter::HasPhysics() const {
    const auto* physics = Get<IPhysicsSwitch>(Where::Above, Inactive::Include);
    return rigidbody_ && (!physics || physics->PhysicsEnabled());
}

Task<> DynamicPropResetter::RecordSoon() {
    co_await NextFrame(Life());  // whoever made it places it first
    RecordTransformState();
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
    rigidbody_->SetKinematic(true);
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
    rigidbody_->SetKinematic(false);
    rigidbody_->Sleep();
}

void DynamicPropResetter::InvokeResetAll(bool restore, bool delayIfNoRecord) {
    for (DynamicPropResetter* prop : Find::All<DynamicPropResetter>(Inactive::Include)) {
        if (delayIfNoRecord && !prop->hasRecord_) prop->resetOnRecord_ = true;
        else prop->ForceResetProps(restore);
    }
    Physics::Sync();
}

void DynamicPropResetter::HoldAll(bool held) {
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
