#include "game/editor/inspector/inspector_dock.h"

#include "engine/core/wait.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/inspector/controls/inspector_control.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

void InspectorDock::OnAwake() {
    Selection::OnSelectionChanged.Add(this, &InspectorDock::OnSelectionChanged);
    content->resized.Add(this, &InspectorDock::Fit);
    window->Above()->resized.Add(this, &InspectorDock::Fit);
}

void InspectorDock::OnSelectionChanged() {
    if (turnsToSelection && Selection::AnyObjectsSelected()) selectionTab->Set(true);
    ShowSummary();
}

void InspectorDock::ShowSummary() {
    const int count = int(Selection::Selected().size());
    Summarise(count == 0   ? LanguageKey("inspector_nothing_selected", "Choose an object to change it.")
              : count == 1 ? LanguageKey()
                           : LanguageKey("inspector_several_selected", "{0} objects selected").With(count));
    if (count == 1) StartRoutine(SayIfBare());
}

void InspectorDock::Summarise(const LanguageKey& text) {
    summary->GetObject().SetActive(text.HasKey());
    if (text.HasKey()) InspectorControl::Localize(summary.Get(), text);
}

// Some objects have no rows, such as a player's start.
Task<> InspectorDock::SayIfBare() {
    co_await NextFrame();  // the rows are there by then
    const bool isBare = content->GetObject().GetAll<InspectorControl>(Where::Below).empty();
    if (isBare && selectionTab->On() && Selection::Selected().size() == 1)
        Summarise({"inspector_no_settings", "It has no settings. Drag it to its place."});
}

void InspectorDock::Fit() {
    const float wanted = content->Local().height + frame, room = window->Above()->Local().height;
    window->SetSize(1, std::min(wanted, room));
    scrollbar->SetActive(wanted > room);
}

void InspectorDock::ScrollToTop() { content->SetAnchored({content->Anchored().x, 0}); }

void InspectorDock::Reveal(std::string row) { StartRoutine(ScrollTo(std::move(row))); }

Task<> InspectorDock::ScrollTo(std::string row) {
    co_await Frames(2);  // until the layout is done
    for (const InspectorControl* control : content->GetObject().GetAll<InspectorControl>(Where::Below)) {
        if (control->GetObject().Name() != row) continue;
        const Vec3 lowerLeft = content->GetTransform().PointToLocal(control->Get<canvas::RectTransform>()->Corners()[0]);
        const float below = content->Local().Max().y - lowerLeft.y - content->Above()->Local().height;
        const Vec2 now = content->Anchored();
        content->SetAnchored({now.x, std::max(now.y, below)});
    }
}

void InspectorDock::Describe(Type<InspectorDock>& t) {
    t.Name("InspectorDock").Base<Behaviour>();
    t.Field("window", &InspectorDock::window);
    t.Field("content", &InspectorDock::content);
    t.Field("selectionTab", &InspectorDock::selectionTab);
    t.Field("summary", &InspectorDock::summary);
    t.Field("scrollbar", &InspectorDock::scrollbar);
    t.Field("frame", &InspectorDock::frame);
    t.Method("ScrollToTop", &InspectorDock::ScrollToTop);
}

}  // namespace game
