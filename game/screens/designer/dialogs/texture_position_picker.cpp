#include "game/screens/designer/dialogs/texture_position_picker.h"

#include <algorithm>

#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/painter.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Picker = TexturePositionPicker;

Picker& Picker::Open(Config config) {
    bool created = false;
    auto& picker = Spawn<Picker>(&created);
    if (created) picker.config_ = std::move(config);
    return picker;
}

doc::PanelSettings* Picker::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

// Shown behind flags, to make visible which parts their shape leaves out.
static void PaintCheckers(ui::Painter& painter, Vec2 room) {
    constexpr float kCell = 16;
    for (int i = 0; float(i) * kCell < room.y; i++)
        for (int j = 0; float(j) * kCell < room.x; j++) {
            const Vec2 from = Vec2{float(j), float(i)} * kCell,
                       to{std::min(from.x + kCell, room.x), std::min(from.y + kCell, room.y)};
            painter.colour = (i + j) % 2 ? Colour32{18, 21, 25, 255} : Colour32{30, 34, 39, 255};
            painter.Begin();
            painter.Move(from), painter.Line({to.x, from.y}), painter.Line(to), painter.Line({from.x, to.y});
            painter.Close();
            painter.Fill();
        }
}

static std::string Numbered(const char* name, int slot) { return name + std::to_string(slot + 1); }

bool Picker::WireUI(doc::Element& root) {
    if (!root.Find("card-slot-3")) return false;
    const auto click = [&](std::string_view name, std::function<void()> call) {
        WireClick(root.Find<doc::Button>(name), [call = std::move(call)] { SoundManager::Play("TAP"), call(); });
    };
    WriteText(root, "title", config_.titleText);
    const LanguageKey prompt("livery_tap_a_slot", "TAP A SLOT TO ASSIGN — TAP X TO CLEAR — UNDO / CANCEL / DONE BELOW");
    WriteText(root, "prompt", Language::GetTranslation(prompt));
    click("cancel-btn", [this] { Leave(false); });
    click("done-btn", [this] { Leave(true); });
    click("undo-btn", [this] { Undo(); });
    for (int i = 0; i < 3; i++) {
        const Slot& slot = config_.slots[std::size_t(i)];
        original_[std::size_t(i)] = current_[std::size_t(i)] = {slot.currentId, slot.currentPreview};
        WriteText(root, Numbered("title-slot-", i), slot.title);
        const auto checkers = std::make_shared<doc::Element>();
        checkers->SetName(Numbered("checkers-slot-", i));
        checkers->SetClasses("preview flag");
        checkers->picks = false;
        checkers->Paint([at = checkers.get()](ui::Painter& painter) {
            PaintCheckers(painter, {at->ContentRect().width, at->ContentRect().height});
        });
        root.Find(Numbered("card-slot-", i))->Insert(0, checkers);
        click(Numbered("card-slot-", i), [this, i] {
            if (!config_.newTexture || config_.newId.empty()) return;
            Take(i, {config_.newId, config_.newTexture.Get()});
            if (config_.apply) config_.apply(i);
        });
        click(Numbered("clear-slot-", i), [this, i] {
            Take(i, {});
            if (config_.clear) config_.clear(i);
        });
    }
    Refresh();
    return true;
}

void Picker::OnUnwire() {
    UXMLDialog::OnUnwire();
    if (const auto closed = std::exchange(config_.closed, {})) closed(committed_);
}

void Picker::Take(int slot, State now) {
    State& own = current_[std::size_t(slot)];
    undo_.push_back({slot, own, config_.capture ? config_.capture(slot) : std::any()});
    own = std::move(now);
    Refresh();
}

void Picker::Undo() {
    if (undo_.empty()) return;
    const Change change = std::move(undo_.back());
    undo_.pop_back();
    current_[std::size_t(change.slot)] = change.before;
    if (config_.restore) config_.restore(change.slot, change.snapshot);
    Refresh();
}

void Picker::Leave(bool committed) {
    if (!committed)
        while (!undo_.empty()) Undo();
    committed_ = committed;
    Close();
}

void Picker::Refresh() const {
    bool pending = false;
    for (int i = 0; i < 3; i++) {
        const State &now = current_[std::size_t(i)], &before = original_[std::size_t(i)];
        const bool full = now.preview || !now.id.empty();
        const auto preview = Root()->Find(Numbered("preview-slot-", i));
        preview->Inline().BackgroundImage(doc::Picture(const_cast<Texture*>(now.preview.Get())));
        preview->Class("flag", config_.isFlag && !now.id.empty());
        ShowElement(*Root(), Numbered("empty-slot-", i), !full);
        ShowElement(*Root(), Numbered("clear-slot-", i), full);
        ShowElement(*Root(), Numbered("checkers-slot-", i), full && config_.isFlag);
        Root()->Find(Numbered("card-slot-", i))->Class("pending", now.id != before.id);
        pending |= now.id != before.id;
    }
    Root()->Find("undo-btn")->Enable(!undo_.empty());
    Root()->Find("done-btn")->Enable(pending);
}

void Picker::Describe(Type<Picker>& t) { t.Name("TexturePositionPicker").Base<UXMLDialog>(); }

}  // namespace game
