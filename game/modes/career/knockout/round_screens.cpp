#include "game/modes/career/knockout/round_screens.h"

#include <algorithm>

#include "engine/render/material.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/tween.h"
#include "game/data/store/trucks.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/framework/localization/clock_texts.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/labels.h"
#include "game/shell/game_mode_base.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

// ---- Qualifying

static constexpr int kQualifiers = 8;
static constexpr float kNoTime = 60;  // seconds: what a run gets that was not finished

static void FillRow(const UIEndDragQualify& screen, UIEndDragListItem& row, const DragResult& result, int place,
                    float best) {
    row.position->Set(std::to_string(place));
    row.displayName->Set(Database::Truck(result.truck)->displayName);
    if (result.Total() < kNoTime) row.seconds->Set(TimeHelperS::SSmmmDot(result.Total()));
    else Translate(*row.seconds, "DNF");
    row.over->Set("+" + TimeHelperS::SmmmDot(result.Total() - best));
    row.over->Hide(place == 1 || result.Total() >= kNoTime);

    const bool out = place > kQualifiers;
    if (!out) SetMaterial(*row.over, (place == 1 ? screen.green : screen.red).Get());
    else if (!result.isPlayer) SetMaterial(*row.over, screen.gray.Get());
    for (const auto& label : {row.position, row.displayName, row.seconds})
        SetMaterial(*label, result.isPlayer ? screen.you.Get() : out ? screen.gray.Get() : nullptr);
}

void ShowQualifyingTable(UIEndDragQualify& screen, const Fixture& fixture, int playerTruck) {
    screen.SetVisibility(true);
    std::vector<DragResult> order = fixture.dragResults;
    auto player = std::ranges::find(order, playerTruck, &DragResult::truck);
    if (player->Total() >= kNoTime) player = std::rotate(player, player + 1, order.end());

    const int rows = int(screen.dragItem.size()), index = int(player - order.begin());
    const int first = std::clamp(index - 2, 0, int(order.size()) - rows);
    for (int place = first + 1; const auto& row : screen.dragItem) {
        FillRow(screen, *row, order[std::size_t(place - 1)], place, order[0].Total());
        place++;
    }
    screen.scrollList->ScrollTo(index - first, 2);

    const bool qualified = fixture.NextRoundContains(playerTruck);
    screen.position->Set(ToFormattedOrdinal(player->position));
    screen.position->Hide(!qualified);
    screen.qualified->Hide(!qualified);
    screen.didnotqualify->Hide(qualified);
}

// ---- The bracket

Bracket::Bracket(GameModeBase& mode, const Fixture& fixture, int playerTruck)
    : endRound(Generator::UI::CreateImmediate("ui_end_drag_round", kGroup, "ui_end_drag_round").Get<UIEndDragRound>()),
      mode(mode),
      fixture(fixture),
      playerTruck(playerTruck) {
    for (std::size_t berth = 0; const Fixture::Entrant& entrant : fixture.RoundEntrants())
        AddItem(entrant.truck, endRound->qualifyPositions.at(berth++)->Position());
    Announce("Quarter Final");
}

void Bracket::ShowClosedRound() {
    endRound->SetVisibility(true);
    const bool quarters = fixture.Round() == FixtureRoundType::SemiFinal2,
               semis = fixture.Round() == FixtureRoundType::Final;
    const auto berths = quarters ? endRound->quarterPositions
                        : semis  ? endRound->semiPositions
                                 : std::vector{endRound->finalPosition};

    const std::size_t end = endRound->items.size();
    for (std::size_t berth = 0; firstOfRound < end; firstOfRound++) {
        UIEndRoundItem& item = *endRound->items[firstOfRound];
        if (fixture.NextRoundContains(item.OID)) Advance(item, *berths.at(berth++));
        else AddKnockout(item);
    }
    Announce(quarters ? "Semi Final" : semis ? "Final" : "YOU WON!");
}

UIEndRoundItem& Bracket::AddItem(int truck, Vec3 position) {
    SceneObject& made =
        Generator::UI::CreateImmediate("ui_end_round_item", kGroup, "ui_end_round_item", &endRound->GetTransform());
    made.GetTransform().SetPosition(position);
    UIEndRoundItem& item = *endRound->items.emplace_back(made.Get<UIEndRoundItem>());
    item.OID = truck;
    item.text->Set(Database::Truck(truck)->displayName);
    return item;
}

void Bracket::Advance(const UIEndRoundItem& winner, const Transform& berth) {
    UIEndRoundItem& item = AddItem(winner.OID, winner.GetTransform().Position());
    const auto fade = [text = item.text](float alpha) { text->SetColour(Colour::White().WithAlpha(alpha)); };
    fade(0);
    ui::Animate(item, 0.f, 1.f, {.seconds = 0.5f, .ease = ui::Ease::Linear, .delay = 1}, fade);
    ui::Animate(item, item.GetTransform().Position(), berth.Position(),
                {.seconds = 0.5f, .ease = ui::Ease::Linear, .delay = 0.5f},
                [&item](Vec3 position) { item.GetTransform().SetPosition(position); });
}

void Bracket::AddKnockout(UIEndRoundItem& item) {
    addKnockoutDelay.push_back(mode.Delay(1.5f, [screen = endRound, text = item.text] {
        if (screen && text) SetMaterial(*text, screen->knockedout.Get());
    }));
}

void Bracket::Announce(std::string_view next) {
    const bool goesOn = fixture.NextRoundContains(playerTruck);
    Translate(*endRound->won, next);
    endRound->won->Hide(!goesOn);
    endRound->lost->Hide(goesOn);
}

void Bracket::Hurry() {
    for (const auto& item : endRound->items) ui::FinishTweens(*item);
    for (Delayed& mark : std::exchange(addKnockoutDelay, {})) mark.Run();
}

}  // namespace game
