// Lets tours look at the displays of races, with made-up times and points.
//     show display versus      also: race, heat, qualifying, bracket, standings, trophies, rumble, signs
#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/render/material.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/sprite/label.h"
#include "game/data/store/trucks.h"
#include "game/driving/hud/championship_screen.h"
#include "game/driving/hud/counters.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/result_screens.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drag/staging_lights.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/hud/signs.h"
#include "game/driving/hud/trick_display.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/clock_texts.h"
#include "game/levels/gamemodes/rumble_data.h"
#include "game/modes/levels/rumble_score.h"
#include "game/qa/driving/player_truck.h"
#include "game/shell/generator.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kGroup = "Tour";
constexpr int kEntrants = 12, kPlayer = 2;  // the player's index among them

template <class T> T& Create(const char* name, Transform* parent = nullptr) {
    return *Generator::UI::CreateImmediate(name, kGroup, name, parent).Get<T>();
}
const TruckAsset& Entrant(int index) { return *Database::Truck(1 + 7 * index); }

// ---- A drag race

void Versus() {
    UIDrag& hud = Create<UIDrag>("ui_drag");
    hud.versus->SetNames(Entrant(kPlayer).displayName, Entrant(0).displayName, false);
    hud.versus->SetVisibility(true);
}

// Shows a start that is too early, then green, a split after two seconds, a penalty, and the finish after five.
Task<> RunRace(UIDrag& hud) {
    UIDragSplits& clock = *hud.dragSplits;
    UIDragSplitsAI& other = *hud.dragAISplits[1];
    co_await GameSeconds(0.3);
    hud.TooEarly();
    co_await GameSeconds(2.3);
    clock.Begin(Time::Now());
    other.allowToUpdate = true;
    clock.reaction->SetText("0.214");
    hud.DisplaySplit("0.214", "REACTION");
    hud.dragLights->React(true);
    hud.dragLights->Flash(1.5f);
    hud.dragLights->Hide(3);
    for (int step = 1; step <= 250; step++) {
        co_await NextPhysicsStep();
        clock.ManualFixedUpdate();
        clock.Positions(float(step * step) / 62'500, float(step) / 300, 120);
        clock.UpdateLead();
        if (step == 100) other.CheckpointReached({.isSplit = true}, clock.TimeSinceStart());
        if (step == 120) hud.DisplayPenalty("HIT! +1 SECOND"), clock.timePenalty += 1;
    }
    clock.CheckpointReached({.isFinishLine = true});
    hud.ShowTimers();
}

void Race() {
    UIDrag& hud = Create<UIDrag>("ui_drag");
    hud.Reset();
    hud.ShowGadget();
    hud.dragAi->SetActive(true);
    hud.dragSplits->bestTime->SetText("06.482");
    hud.dragLights->Show(0);
    hud.dragLights->Drag(2);
    hud.StartRoutine(RunRace(hud));
}

void Heat() {
    UIEndDragRace& screen = Create<UIEndDragRace>("ui_end_drag_race");
    const std::pair<const UIEndDragRace::Label&, std::string> texts[] = {
        {screen.winlose, "YOU LOST!"},      {screen.player, Entrant(kPlayer).displayName},
        {screen.playerTime, "14.920"},      {screen.competitor, Entrant(0).displayName},
        {screen.competitorTime, "14.377"},  {screen.playerReaction, "0.214"},
        {screen.playerSplit1, "4.810"},     {screen.playerSplit2, "5.102"},
        {screen.playerSplit3, "5.008"},     {screen.competitorReaction, "0.305"},
        {screen.competitorSplit1, "4.902"}, {screen.competitorSplit2, "4.775"},
        {screen.competitorSplit3, "4.700"},
    };
    for (const auto& [label, text] : texts) label->Set(text);
    SetMaterial(*screen.playerTime, screen.largeRed.Get());
    SetMaterial(*screen.competitorTime, screen.largeGreen.Get());
    screen.OfferRetry(true);
}

void Qualifying() {
    UIEndDragQualify& screen = Create<UIEndDragQualify>("ui_end_drag_qualify");
    screen.didnotqualify->Hide(true);
    screen.position->Set("3rd");
    for (int place = 0; const auto& row : screen.dragItem) {
        const float gap = 0.371f * float(place);
        row->position->Set(std::to_string(place + 1));
        row->displayName->Set(Entrant(place).displayName);
        row->seconds->Set(TimeHelperS::SSmmmDot(14.18f + gap));
        row->over->Set(place ? "+" + TimeHelperS::SmmmDot(gap) : "");
        SetMaterial(*row->over, screen.red.Get());
        if (place++ != kPlayer) continue;
        for (const auto& label : {row->position, row->displayName, row->seconds}) SetMaterial(*label, screen.you.Get());
    }
}

void Bracket() {
    UIEndDragRound& screen = Create<UIEndDragRound>("ui_end_drag_round");
    screen.lost->Hide(true);
    screen.won->Set("Final");
    for (int stride = 1; const auto* round : {&screen.qualifyPositions, &screen.quarterPositions, &screen.semiPositions}) {
        for (int berth = 0; const auto& anchor : *round) {
            auto& item = Create<UIEndRoundItem>("ui_end_round_item", &screen.GetTransform());
            item.GetTransform().SetPosition(anchor->Position());
            item.text->Set(Entrant(berth * stride).displayName);
            if (berth++ % 2 == 1 && stride < 4) SetMaterial(*item.text, screen.knockedout.Get());
        }
        stride *= 2;
    }
}

// ---- A championship

void Fill(UIChampionshipLadder& ladder) {
    std::vector<GameEntities::ChampionshipEntrant> entrants;
    for (int place = 0; place < kEntrants; place++) {
        entrants.emplace_back(1, Entrant(place).oid).points = 112 - 9 * place;
        entrants.back().isPlayer = place == kPlayer;
    }
    ladder.UpdateLadder(entrants, kEntrants);
}

void Standings() {
    auto& screen = Create<UIChampionshipProgress>("ui_championship_new");
    Fill(*screen.progressLadder);
    screen.eventProgress->text = "7/16";
    screen.eventName->text = "Level 4";
    screen.eventType->text = "Freestyle";
    screen.event1stPlace->text = "$10,000";
    screen.eventDisplay->texture = Assets::Load<Texture>("MP/Loading/Designer/dusk");
}

void Trophies() {
    auto& screen = Create<UIChampionshipProgress>("ui_championship_new");
    screen.ladder->SetActive(false);
    screen.endChampionship->SetActive(true);
    Fill(*screen.endLadder);
    screen.championshipLogo[0]->GetObject().SetActive(true);
    screen.position->text = "3rd POSITION";
    screen.winnings->SetCash(37'500, 2);
    for (int event = 0; const auto& trophy : screen.trophies) trophy->Set(event++ * 5 % 7 % 4);
}

// ---- Others

void Rumble() {
    auto& board = Create<UIRumbleScore>("ui_rumble");
    auto& zone = SceneObject::Create("zone").Add<RumbleZoneData>();
    TruckRoot* const player = &PlayerTruck();
    TruckRoot* const other = &Generator::Trucks::Create("ai", Entrant(0), {0, -100, 0}, {}, {.isUIPreview = true});
    zone.trucksInZone.Enter(*player, *player->Get<Collider>(Where::Below));
    board.Initialise(std::array{other, player}, &zone);
    board.UpdateScores({{player, 412}, {other, 388}});
    board.timer->StartTimer(90, false);
}

void Signs() {
    auto& run = Create<UIPointToPoint>("ui_point_to_point");
    run.timer->StartTimer(45, false);
    run.objective1Text->Set("Reach the finish");
    run.objective2Text->Set("In less than 40 seconds");
    run.objective3Text->Set("Without a respawn");
    run.star1->SetColour(kPlayerColour);
    auto& locked = Create<UILocked>("ui_locked");
    locked.message->Set("Needs 1,200 HP");
    locked.GetTransform().SetPosition({0, -0.5f, 0});
    UIProgress::Create("Loading");
    UIProgress::SetProgress(0.6f);
}

struct Display {
    std::string_view name;
    void (*show)();
    bool whileDriving = false;
};
constexpr Display kDisplays[] = {
    {"versus", Versus},         {"race", Race, true},     {"heat", Heat},
    {"qualifying", Qualifying}, {"bracket", Bracket},     {"standings", Standings},
    {"trophies", Trophies},     {"rumble", Rumble, true}, {"signs", Signs, true},
};

Task<> ShowDisplay(std::vector<std::string> words) {
    const auto display = std::ranges::find(kDisplays, words.size() == 1 ? words[0] : "", &Display::name);
    if (display == std::end(kDisplays)) throw ArgumentError("Say the name of a display");
    Generator::UI::ClearAllFromType(kGroup);
    UITrick::SetVisible(false);
    UIButtonDrive::SetVisible(display->whileDriving);
    display->show();
    co_return;
}

const TourStep showDisplay{"show display", &ShowDisplay};

}  // namespace
}  // namespace game
