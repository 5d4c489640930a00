#pragma once

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "game/editor/inspector/names.h"
#include "game/framework/localization/language_key.h"

namespace game {

// The window at the editor's side in which the panels take turns. It is no higher than its content needs, and turns to the
// selection when there is a new one.
class InspectorDock final : public engine::Behaviour {
public:
    engine::Ref<canvas::RectTransform> window, content;
    engine::Ref<canvas::Toggle> selectionTab;
    engine::Ref<canvas::Label> summary;  // describes the selection, unless that is a single object with rows
    engine::Ref<engine::SceneObject> scrollbar;
    float frame = 0;               // what the window needs above and below the content
    bool turnsToSelection = true;  // false while the panel that is open waits for a click on an object

    void ScrollToTop();
    void Reveal(std::string row);  // scrolls down to the row of this name, which may just have been made

    void OnAwake() override;
    void OnEnable() override { ShowSummary(); }
    static void Describe(engine::Type<InspectorDock>&);

private:
    void OnSelectionChanged();
    void ShowSummary();
    void Summarise(const LanguageKey&);  // shows a text in place of the inspector; None: nothing
    engine::Task<> SayIfBare();
    void Fit();
    engine::Task<> ScrollTo(std::string row);
};

}  // namespace game
