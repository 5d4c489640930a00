#include "game/modes/career/knockout/round_screens.h"

#include "engine/input/input.h"
#include "engine/render/material.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/tween.h"
#include "game/data/store/trucks.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/labels.h"
#include "game/replay/session/replay_session.h"
#include "game/run/drag/tables.h"
#include "game/shell/generator.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

// Whether a replay or the pause menu covers this screen, and has the keys.
static bool IsCovered() { return ReplaySession::IsWatching() || UIPause::IsPaused(); }

Task<> Tapped(Ref<ui::sprite::Control> screenButton) {
    const Promise<> tapped;
    screenButton->input = [tapped](const ui::sprite::Input& pointer) {
        if (pointer.gesture == ui::sprite::Gesture::Tap) tapped.TrySet();
    };
    do co_await NextFrame();  // at least a frame later, or the press that has brought this screen up would count
    while (!tapped.Done() && (IsCovered() || !PlayerActions::select.IsDown()));
    screenButton->input = nullptr;
    SoundManager::Play("TAP");
}

// ---- One race

static void Fill(UIEndDragRace& screen, const HeatResult& result) {
    FillHeat(screen, result, [&](const UIEndDragRace::Label& label, const std::string& text, Tone tone) {
        label->Set(text);
        if (tone != Tone::Plain) SetMaterial(*label, (tone == Tone::Better ? screen.largeGreen : screen.largeRed).Get());
    });
    Translate(*screen.winlose, result.Won() ? "YOU WON!" : "YOU LOST!");
    SetMaterial(*screen.winlose, (result.Won() ? screen.largeGreen : screen.largeRed).Get());
}

Task<bool> ShowHeatResult(Ref<UIEndDragRace> screen, HeatResult result, bool mayRetry) {
    screen->SetVisibility(true);
    Fill(*screen, result);
    bool again = false;
    screen->retryStage = [&again] { again = true; };
    screen->OfferRetry(mayRetry);
    while (!again && !screen->screenButton->works) {  // until the player has accepted or declined another try
        co_await NextFrame();
        if (IsCovered()) continue;
        if (PlayerActions::select.IsDown()) screen->TryAgain();
        // Consumed, since Escape would also pause
        else if (PlayerActions::cancel.IsDown()) Input::Consume(Key::Escape), screen->NoThanks();
    }
    screen->retryStage = nullptr;
    if (!again) co_await Tapped(screen->screenButton);
    screen->SetVisibility(false);
    co_return again;
}

// ---- Qualifying

static void Fill(const UIEndDragQualify& screen, UIEndDragListItem& row, const QualifyingRow& data) {
    FillRow(row, data, [&](const Ref<ui::sprite::Label>& label, const std::string& text, Tone tone) {
        label->Set(text);
        SetMaterial(*label, tone == Tone::Own ? screen.you.Get() : tone == Tone::Out ? screen.gray.Get() : nullptr);
    });
    row.over->Set(data.over);
    row.over->Hide(data.over.empty());
    if (data.goesOn) SetMaterial(*row.over, (data.place == 1 ? screen.green : screen.red).Get());
    else if (!data.isPlayer) SetMaterial(*row.over, screen.gray.Get());
}

Task<> ShowQualifyingTable(Ref<UIEndDragQualify> screen, QualifyingTable table) {
    screen->SetVisibility(true);
    for (std::size_t i = 0; i < table.rows.size(); i++) Fill(*screen, *screen->dragItem[i], table.rows[i]);
    screen->scrollList->ScrollTo(int(table.ownRow), 2);
    screen->position->Set(ToLocalizedOrdinal(table.position));
    screen->position->Hide(!table.qualified);
    screen->qualified->Hide(!table.qualified);
    screen->didnotqualify->Hide(table.qualified);
    co_await Tapped(screen->screenButton);
    screen->SetVisibility(false);
}

// ---- The bracket

Bracket::Bracket(const Fixture& fixture, int playerTruck)
    : endRound(Generator::UI::CreateImmediate("ui_end_drag_round", kGroup, "ui_end_drag_round").Get<UIEndDragRound>()),
      playerTruck_(playerTruck) {
    for (std::size_t berth = 0; const Fixture::Entrant& entrant : fixture.RoundEntrants())
        AddItem(entrant.truck, endRound->qualifyPositions.at(berth++)->LocalPosition());
    Announce(fixture, "Quarter Final");
    endRound->SetVisibility(false);
}

void Bracket::AddClosedRound(const Fixture& fixture) {
    endRound->SetVisibility(true);
    const bool quarters = fixture.Round() == FixtureRoundType::SemiFinal2,
               semis = fixture.Round() == FixtureRoundType::Final;
    const auto berths = quarters ? endRound->quarterPositions
                        : semis  ? endRound->semiPositions
                                 : std::vector{endRound->finalPosition};

    const std::size_t end = endRound->items.size();
    for (std::size_t berth = 0; firstOfRound_ < end; firstOfRound_++) {
        UIEndRoundItem& item = *endRound->items[firstOfRound_];
        if (fixture.NextRoundContains(item.oid)) Advance(item, *berths.at(berth++));
        else AddKnockout(item);
    }
    Announce(fixture, quarters ? "Semi Final" : semis ? "Final" : "YOU WON!");
}

Colour Bracket::ColourOf(int truck) const { return truck == playerTruck_ ? kPlayerColour : Colour::White(); }

UIEndRoundItem& Bracket::AddItem(int truck, Vec3 position) {
    SceneObject& made =
        Generator::UI::CreateImmediate("ui_end_round_item", kGroup, "ui_end_round_item", &endRound->GetTransform());
    made.GetTransform().SetLocalPosition(position);
    UIEndRoundItem& item = *endRound->items.emplace_back(made.Get<UIEndRoundItem>());
    item.oid = truck;
    item.text->Set(Database::Truck(truck)->displayName);
    item.text->SetColour(ColourOf(truck));
    return item;
}

// Moves within the screen, which is scaled to fit the window only once it shows.
void Bracket::Advance(const UIEndRoundItem& winner, const Transform& berth) {
    UIEndRoundItem& item = AddItem(winner.oid, winner.GetTransform().LocalPosition());
    const auto fade = [text = item.text, colour = ColourOf(winner.oid)](float alpha) {
        text->SetColour(colour.WithAlpha(alpha));
    };
    fade(0);
    ui::Animate(item, 0.f, 1.f, {.seconds = 0.5f, .ease = ui::Ease::Linear, .delay = 1}, fade);
    ui::Animate(item, item.GetTransform().LocalPosition(), berth.LocalPosition(),
                {.seconds = 0.5f, .ease = ui::Ease::Linear, .delay = 0.5f},
                [&item](Vec3 position) { item.GetTransform().SetLocalPosition(position); });
}

void Bracket::AddKnockout(UIEndRoundItem& item) {
    addKnockoutDelay_.push_back(Delayed::Seconds(*endRound, 1.5f, [screen = endRound, text = item.text] {
        if (screen && text) SetMaterial(*text, screen->knockedout.Get());
    }));
}

void Bracket::Announce(const Fixture& fixture, std::string_view next) {
    const bool goesOn = fixture.NextRoundContains(playerTruck_);
    Translate(*endRound->won, next);
    endRound->won->Hide(!goesOn);
    endRound->lost->Hide(goesOn);
}

void Bracket::Hurry() {
    for (const auto& item : endRound->items) ui::FinishTweens(*item);
    for (Delayed& mark : std::exchange(addKnockoutDelay_, {})) mark.Run();
}

}  // namespace game
