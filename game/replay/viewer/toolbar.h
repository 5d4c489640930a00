#pragma once

#include "game/framework/localization/language_key.h"
#include "game/replay/viewer/desk.h"

namespace game::ReplayEditing {

class Sheet;

// The tools that act at the playhead or on the whole edit: trims, marks, camera keys, undo, and the automatic edit.
// Those that only open a page are wired with that page.
class Toolbar {
public:
    // `life` ends with the viewer, and answers to the toolbar's questions may come after that
    Toolbar(Desk&, Sheet&, engine::Cancel life);
    Toolbar(const Toolbar&) = delete;

    void Update();  // call it in each frame

    // For an edit that is still blank: asks the player whether the director shall cut it. Shows and replays of others
    // (`guest`) are cut without asking.
    void OfferAutoEdit(bool guest);
    bool Prompting() const { return desk_.root.Has("is-prompting"); }
    void AnswerAutoPrompt(bool automatic);

    void Deselect();

private:
    void Trim(float ReplayEdit::* end, float left);
    std::optional<Range> Mark(std::optional<float>&);
    void MarkSpeed(float speed);
    void MarkShot();
    void MarkRepeat();
    void AddCameraKey();
    void DuplicateSelected();
    void RemoveAtPlayhead();
    void OpenSelectedSeam();

    void StepHistory(bool (EditHistory::*step)(ReplayEdit&));
    void Replace(const std::function<void(ReplayEdit&)>&);  // replaces the whole edit
    void Confirm(LanguageKey question, void (Toolbar::*then)());
    void ResetEdit();
    void AutoEdit();
    static void Direct();

    Desk& desk_;
    Sheet& sheet_;
    const engine::Cancel life_;
    doc::Element &undo_, &redo_, &slowmo_, &fast_, &shot_, &repeat_, &duplicate_, &coldOpen_;
};

}  // namespace game::ReplayEditing
