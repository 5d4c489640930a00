#include "game/levels/gamemodes/lacks_row.h"

#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/controls/text_controls.h"
#include "game/editor/undo/undo_manager.h"
#include "game/levels/gamemodes/game_mode_data.h"

using namespace engine;

namespace game {

void LacksRow::Create(GameModeData& mode, SceneObject& panel) {
    constexpr Colour kTrouble{1, 0.45f, 0.35f, 1};
    SceneObject* const row =
        InspectorControlFactory::StringLabelProperty(mode, LanguageKey::Raw(" "), "GameModeEnabled", panel, kTrouble);
    if (!row) return;
    row->SetActive(false);
    auto& watch = panel.Add<LacksRow>();  // on the panel, since the row itself isn't updated while it is hidden
    watch.mode_ = &mode;
    watch.row_ = row;
}

void LacksRow::OnAwake() {
    UndoManager::OnBuffersModified.Add(this, &LacksRow::LookAgain);
    LookAgain();
}

void LacksRow::LookAgain() {
    // seconds to wait after an edit, since several often come together, and moved things must have arrived
    constexpr double kCalm = 0.3;
    looksAt_ = Time::Unscaled() + kCalm;
}

void LacksRow::OnUpdate() {
    if (looksAt_ && Time::Unscaled() > *looksAt_ && BaseInspectableData::IsEditing()) Show();
}

void LacksRow::Show() {
    looksAt_.reset();
    const LanguageKey lacks = mode_ && mode_->GameModeEnabled() ? mode_->Lacks() : LanguageKey();
    if (lacks.HasKey()) InspectorControl::Localize(row_->Get<LabelControl>()->nameText.Get(), lacks);
    row_->SetActive(lacks.HasKey());
}

void LacksRow::Describe(Type<LacksRow>& t) { t.Name("LacksRow").Base<Behaviour>(); }

}  // namespace game
