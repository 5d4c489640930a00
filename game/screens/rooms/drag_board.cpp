#include "game/screens/rooms/drag_board.h"

#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"

using namespace engine;

namespace game {

bool DragBoard::WireUI(doc::Element& root) {
    if (!root.Find("drag")) return false;
    LocalizeTree(root);
    WireClick(root.Find<doc::Button>("next-btn"), [this] { onButton(); });
    WireClick(root.Find<doc::Button>("leave-btn"), [this] { onLeave(); });
    root.Find<doc::Label>("note")->SetMarkup(false);  // has players' names
    changed_ = true;
    return true;
}

void DragBoard::Show(View view) {
    if (view == view_) return;
    view_ = std::move(view);
    changed_ = true;
}

void DragBoard::OnUpdate() {
    if (!IsWired()) return;
    if (std::exchange(changed_, false)) Fill();
    if (view_.button.empty() || !ScreenIsFree()) return;
    const int down = keys_.Read().down;
    if (down || !Root()->OnPanel()->Focused()) StepFocus(*Root(), down);
}

void DragBoard::Fill() {
    doc::Element& root = *Root();
    const bool isEnd = !view_.placings.empty();
    root.Class("bracket", !view_.heats.empty());
    root.Class("results", isEnd);
    WriteText(root, "title", view_.title);
    WriteText(root, "note", view_.note);
    WriteText(root, "earnings-value", CashText(view_.earned));
    ShowElement(root, "next-btn", !view_.button.empty());
    ShowElement(root, "leave-btn", isEnd);
    root.Find<doc::Button>("next-btn")->Set(view_.button);

    doc::Element& list = *root.Find("rows");
    list.Clear();
    const auto cell = [](doc::Element& row, const char* cls, const std::string& text) {
        const auto label = row.AddNew<doc::Label>();
        label->SetMarkup(false);  // a name is a player's own text
        label->Class(cls);
        label->Set(text);
        return label;
    };
    for (const Heat& heat : view_.heats) {
        const auto row = list.AddNew();
        row->Class("heat");
        row->Class("next", heat.isNext);
        cell(*row, "places", heat.places);
        for (const Heat::Side& side : heat.sides) {
            const auto name = cell(*row, "name", side.name);
            name->Class("won", side.hasWon);
            name->Class("own", side.isOwn);
            const auto clock = row->AddNew();
            clock->Class("clock");
            cell(*clock, "time", side.time);
            if (!side.badge.empty()) cell(*clock, "badge", side.badge);
        }
    }
    for (int place = 1; const Placing& one : view_.placings) {
        const auto row = list.AddNew();
        row->Class("heat");
        row->Class("next", one.isOwn);
        cell(*row, "places", std::to_string(place++));
        cell(*row, "name", one.name);
        cell(*row, "time", one.time);
        cell(*row, "prize", one.prize ? CashText(one.prize) : "");
    }
}

void DragBoard::Describe(Type<DragBoard>& t) { t.Name("MultiplayerDragRaceUI").Base<UXMLController>(); }

}  // namespace game
