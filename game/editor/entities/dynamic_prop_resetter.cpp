#include "game/editor/entities/dynamic_prop_resetter.h"

#include "engine/physics/physics.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

void DynamicPropResetter::OnAwake() {
    m_rigidbody = Get<Body>();
    if (!m_rigidbody) return;
    if (HasPhysics()) m_rigidbody->SetKinematic(true);
    if (m_recordTransformOnAwake || !RuntimeEditorPlayMode::IsPlayModeActive()) RecordSoon().Forget();
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &DynamicPropResetter::OnPlayStateChanged);
    RuntimeEditorPlayMode::OnWantsToResetPlayModeChanges.Add(this, &DynamicPropResetter::OnResetRequested);
}

// Asked each time: the switch may be turned long after the prop was made.
bool DynamicPropResetter::HasPhysics() const {
    const auto* physics = Get<IPhysicsSwitch>(Where::Above, Inactive::Include);
    return m_rigidbody && (!physics || physics->PhysicsEnabled());
}

Task<> DynamicPropResetter::RecordSoon() {
    co_await NextFrame(Life());  // whoever made it places it first
    RecordTransformState();
}

void DynamicPropResetter::RecordTransformState() {
    m_originalPosition = GetTransform().LocalPosition();
    m_originalRotation = GetTransform().LocalRotation();
    m_hasRecord = true;
    if (m_resetOnRecord) ForceResetProps(true);
}

void DynamicPropResetter::RestoreTransformState() {
    if (m_hasRecord) GetTransform().SetLocalPose(m_originalPosition, m_originalRotation);
}

void DynamicPropResetter::Stop() {
    if (!m_rigidbody->Kinematic()) m_rigidbody->SetVelocity({}), m_rigidbody->SetSpin({});
    m_rigidbody->SetKinematic(true);
}

void DynamicPropResetter::ForceResetProps(bool restore) {
    if (NetworkControlled || !HasPhysics()) return;
    Stop();
    if (restore) RestoreTransformState();
    loosening_ = LoosenSoon();
}

Task<> DynamicPropResetter::LoosenSoon() {
    co_await NextPhysicsStep();
    if (!m_rigidbody) co_return;
    m_rigidbody->SetKinematic(false);
    m_rigidbody->Sleep();
}

void DynamicPropResetter::InvokeResetAll(bool restore, bool delayIfNoRecord) {
    for (DynamicPropResetter* prop : Find::All<DynamicPropResetter>(Inactive::Include)) {
        if (delayIfNoRecord && !prop->m_hasRecord) prop->m_resetOnRecord = true;
        else prop->ForceResetProps(restore);
    }
    Physics::Sync();
}

void DynamicPropResetter::OnPlayStateChanged(bool playing) {
    if (playing) {
        if (!m_isPropRoot) RestoreTransformState();
        return RecordTransformState();
    }
    loosening_.Stop();
    if (HasPhysics()) Stop();
    RestoreTransformState();
}

void DynamicPropResetter::Describe(Type<DynamicPropResetter>& t) {
    t.Name("VYRGames.RuntimeEditor.DynamicPropResetter").Base<Behaviour>();
    t.Field("m_isPropRoot", &DynamicPropResetter::m_isPropRoot);
    t.Field("m_recordTransformOnAwake", &DynamicPropResetter::m_recordTransformOnAwake);
}

void Describe(Type<GamemodeLayer>& t) {
    using enum GamemodeLayer;
    t.Name("VYRGames.RuntimeEditor.GamemodeLayer").Flags().Storable();
    t.Value("None", None).Value("Freestyle", Freestyle).Value("Freeroam", Freeroam).Value("Drag", Drag);
    t.Value("FloorIsLava", FloorIsLava).Value("All", All);
}

}  // namespace VYRGames::RuntimeEditor
