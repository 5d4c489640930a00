#include "game/modes/editor/damage_resetter.h"

#include "engine/types/type.h"
#include "game/driving/damage/damage_target.h"
#include "game/editor/play_mode.h"

using namespace engine;

namespace game {

void DamageResetter::OnStart() {
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &DamageResetter::OnPlayStateChanged);
    RuntimeEditorPlayMode::OnWantsToResetPlayModeChanges.Add(this, &DamageResetter::ResetDamage);
}

void DamageResetter::OnPlayStateChanged(bool playing) {
    if (!playing) ResetDamage();
}

void DamageResetter::ResetDamage() {
    if (auto* target = Get<DamageTarget>()) target->ClearPieces(), target->RestoreTarget();
}

void DamageResetter::Describe(Type<DamageResetter>& t) { t.Name("KRB.RuntimeEditor.DamageResetter").Base<Behaviour>(); }

}  // namespace game
