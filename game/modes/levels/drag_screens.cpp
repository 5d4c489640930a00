#include "game/modes/levels/drag_screens.h"

#include <algorithm>

#include "engine/input/input.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/data/records/truck_asset.h"
#include "game/data/store/trucks.h"
#include "game/driving/hud/drag/event_panels.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/labels.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

constexpr Colour kBetter{0.38f, 0.9f, 0.33f, 1}, kWorse{1, 0.35f, 0.24f, 1};

// Goes with the screen that it shows. In a pause it is hidden, or it would lie over the menu.
template <class T> struct Panel {
    explicit Panel(const char* name) : shown(Generator::UI::CreateImmediate(name, kDragScreens, name).Get<T>()) {}
    ~Panel() {
        if (shown) Destroy(&shown->GetObject());
    }
    Panel(const Panel&) = delete;
    T* operator->() const { return shown.Get(); }

    Ref<T> shown;
    const Subscription whilePaused = UIPause::onPause.Add([this](bool paused) {
        if (shown) shown->GetObject().SetActive(!paused);
    });
};

Task<> Clicked(Ref<canvas::Button> screen) {
    const Promise<> clicked;
    const Subscription click = screen->clicked.Add([clicked] { clicked.TrySet(); });
    do co_await NextFrame();  // not the press that has brought this screen up
    while (!clicked.Done() && (UIPause::IsPaused() || !PlayerActions::select.IsDown()));
    SoundManager::Play("TAP");
}

std::string Translated(std::string_view text) { return Language::GetTranslation({text, text}); }

void Write(const Ref<canvas::Label>& label, std::string text, Colour colour = Colour::White()) {
    label->text = std::move(text);
    label->colour = colour;
}

}  // namespace

// ---- One race

Task<bool> ShowHeatPanel(HeatResult result, bool mayRetry) {
    const Panel<EndDragModeRaceUI> panel("ui_end_drag_mode_race");
    FillHeat(*panel.shown, result, [](const EndDragModeRaceUI::Label& label, std::string text, Tone tone) {
        Write(label, std::move(text), tone == Tone::Plain ? Colour::White() : tone == Tone::Better ? kBetter : kWorse);
    });
    Write(panel->winlose, Translated(result.Won() ? "YOU WON!" : "YOU LOST!"), result.Won() ? kBetter : kWorse);

    panel->OfferRetry(mayRetry);
    while (panel->Offers()) {
        co_await NextFrame();
        if (UIPause::IsPaused()) continue;
        if (PlayerActions::select.IsDown()) panel->TryAgain();
        // Consumed, since Escape would also pause
        else if (PlayerActions::cancel.IsDown()) Input::Consume(Key::Escape), panel->NoThanks();
    }
    if (!panel->Continued()) co_await Clicked(panel->screenButton);
    co_return panel->Continued();
}

// ---- Qualifying

static void Fill(const EndDragModeQualifyUI& panel, const EndDragModeListItemUI& row, const QualifyingRow& data) {
    Colour colour;
    FillRow(row, data, [&](const Ref<canvas::Label>& label, std::string text, Tone tone) {
        colour = tone == Tone::Own ? panel.you : tone == Tone::Plain ? Colour::White() : Colour::White().WithAlpha(0.5f);
        Write(label, std::move(text), colour);
    });
    Write(row.over, data.over, data.goesOn ? kWorse : colour);
}

Task<> ShowQualifyingPanel(QualifyingTable table) {
    const Panel<EndDragModeQualifyUI> panel("ui_end_drag_mode_qualify");
    for (std::size_t i = 0; i < table.rows.size(); i++) Fill(*panel.shown, *panel->dragItem[i], table.rows[i]);
    Write(panel->position, ToLocalizedOrdinal(table.position), panel->you);
    panel->position->GetObject().SetActive(table.qualified);
    panel->qualified->GetObject().SetActive(table.qualified);
    panel->didnotqualify->GetObject().SetActive(!table.qualified);
    co_await Clicked(panel->screenButton);
}

// ---- The bracket

static void AddItem(EndDragModeRoundUI& panel, int truck, Transform& berth, Colour colour) {
    auto& item = *Generator::UI::CreateImmediate("ui_end_drag_mode_item", kDragScreens, "ui_end_drag_mode_item", &berth)
                      .Get<EndDragModeRoundItemUI>();
    item.oid = truck;
    Write(item.text, Database::Truck(truck)->displayName, colour);
    panel.items.emplace_back(&item);
}

Task<> ShowBracketPanel(std::vector<std::vector<int>> rounds, int playerTruck) {
    const Panel<EndDragModeRoundUI> panel("ui_end_drag_mode_round");
    const std::vector<Ref<Transform>> berths[] = {
        panel->qualifyPositions, panel->quarterPositions, panel->semiPositions, {panel->finalPosition}};
    for (std::size_t round = 0; round < rounds.size(); round++)
        for (std::size_t i = 0; i < rounds[round].size(); i++) {
            const int truck = rounds[round][i];
            const bool out = round + 1 < rounds.size() && !std::ranges::count(rounds[round + 1], truck);
            AddItem(*panel.shown, truck, *berths[round].at(i),
                    out                    ? panel->knockedout
                    : truck == playerTruck ? kPlayerColour
                                           : Colour::White());
        }
    static constexpr const char* kComing[] = {"Quarter Final", "Semi Final", "Final", "YOU WON!"};
    const bool goesOn = std::ranges::count(rounds.back(), playerTruck) > 0;
    Write(panel->won, Translated(kComing[rounds.size() - 1]), panel->won->colour);
    panel->won->GetObject().SetActive(goesOn);
    panel->lost->GetObject().SetActive(!goesOn);
    co_await Clicked(panel->screenButton);
}

}  // namespace game
