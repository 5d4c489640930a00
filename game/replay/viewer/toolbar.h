#pragma once

#include "game/framework/localization/language_key.h"
#include "game/replay/viewer/desk.h"

namespace game::ReplayEditing {

class Sheet;

// The tools that act at the playhead or on the whole edit: trims, marks, camera keys, undo, and the automatic edit.
// Those that only open a page are wired with that page.
class Toolbar {
public:
    Toolbar(Desk&, Sheet&, engine::Cancel life);  // answers to its questions may come after its life
    Toolbar(const Toolbar&) = delete;

    void Update();  // in each frame

    // A blank edit: one's own is asked about, that of a show or a stranger is directed at once.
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
