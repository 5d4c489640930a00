#include "game/modes/career/championship/game_mode_championship.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/render/render_texture.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/pointer_event.h"
#include "game/data/store/championships.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/driving/failures/mechanical_failures.h"
#include "game/driving/hud/championship_screen.h"
#include "game/driving/hud/counters.h"
#include "game/framework/core/player_actions.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/menu_keys.h"
#include "game/modes/career/career_event.h"
#include "game/modes/career/game_mode_freestyle.h"
#include "game/modes/career/knockout/game_mode_knockout.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/run/player_truck.h"
#include "game/screens/levels/level_render_texture.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "game/shell/prizes.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

// ---- The run

static ChampionshipResults NewRun(int championship) {
    ChampionshipResults run(championship);
    run.started = DateTime::Now();
    Database::StoreObject(run);

    const Database::TruckAssets field = Database::Trucks(kEntrants - 1, true, &ProfileTruck());
    Database::SetDifficulties(field);
    std::vector<ChampionshipEntrant> entrants;
    for (const TruckAsset* truck : field) {
        ChampionshipEntrant& entrant = entrants.emplace_back(run.oid, truck->oid);
        entrant.isPlayer = truck == &ProfileTruck();
        entrant.difficulty = truck->difficulty;
        entrant.prevDifficulty = truck->prevDifficulty;
    }
    Database::StoreObjects(entrants);
    return run;
}

// Painted trucks disappear when their owner signs out. Players who drove one go on with all their points in another truck,
// and so do those who have chosen another one.
static void ReplaceLostTrucks(int run) {
    const std::vector<ChampionshipEntrant> entrants = Database::FindChampionshipEntrants(run);
    const int players = ProfileTruck().oid;
    Database::TruckAssets others = Database::Trucks(2 * kEntrants, false, &ProfileTruck());
    std::erase_if(others, [&](const TruckAsset* truck) {
        return std::ranges::count(entrants, truck->oid, &ChampionshipEntrant::truck) > 0;
    });
    std::vector<ChampionshipEntrant> changed;
    for (ChampionshipEntrant entrant : entrants) {
        const bool isThere = Database::Truck(entrant.truck) && entrant.truck != players;
        if (entrant.isPlayer ? entrant.truck == players : isThere || others.empty()) continue;
        entrant.truck = entrant.isPlayer ? players : others.back()->oid;
        if (!entrant.isPlayer) others.pop_back();
        changed.push_back(entrant);
    }
    if (!changed.empty()) Database::StoreObjects(changed);
}

static ChampionshipResults ResumedOrNew(int championship, std::optional<ChampionshipResults> saved) {
    if (saved && Database::FindChampionshipEntrants(saved->oid).size() == kEntrants) {
        ReplaceLostTrucks(saved->oid);
        return *saved;
    }
    if (saved) {  // marks the old run as finished, or it would be found again at every visit
        saved->finished = DateTime::Now();
        Database::StoreObject(*saved);
    }
    return NewRun(championship);
}

GameModeChampionship::GameModeChampionship(const ChampionshipInfo& championship, std::optional<ChampionshipResults> saved)
    : GameModeBase("GameModeChampionship"),
      championship_(championship),
      events_(Database::Events(championship.oid)),
      results_(ResumedOrNew(championship.oid, std::move(saved))),
      entrants_(Database::FindChampionshipEntrants(results_.oid)) {
    ChampionshipInfo::current = &championship;
}

Task<> GameModeChampionship::Open(GameModeMachine&) {
    progress_ =
        Generator::UI::CreateImmediate("ui_championship_new", typeName, "ui_championship_new").Get<UIChampionshipProgress>();
    if (results_.nextEvent < std::ssize(events_)) co_await ShowProgress();
    else ShowSummary();
    Database::StoreObject(results_);
    Database::profile->championship = championship_.oid;
    Database::Save();
}

// Selects the button only now, or the press that has led here would count again.
void GameModeChampionship::Loaded(GameModeMachine&) { SelectWayOn(); }

void GameModeChampionship::SelectWayOn() { (results_.IsFinished() ? progress_->endScreen : progress_->race)->Select(); }

Task<> GameModeChampionship::Close(GameModeMachine&, std::shared_ptr<GameModeBase>) {
    buttons_.clear();
    Destroy(picture_.Get());
    Generator::Trucks::ClearAll();
    Generator::UI::ClearAllFromType(typeName);
    co_return;
}

// ---- Before an event

Task<> GameModeChampionship::ShowProgress() {
    const EventInfo& next = events_[std::size_t(results_.nextEvent)];
    const LevelAsset& level = CareerLevel(next.level);
    results_.truck = Database::profile->truck;

    progress_->progressLadder->UpdateLadder(entrants_, kEntrants);
    progress_->eventProgress->text = fmt::format("{}/{}", results_.nextEvent + 1, events_.size());
    progress_->eventName->text = Language::GetTranslation(LanguageKey::FromData(level.levelName));
    progress_->eventType->text =
        Language::GetTranslation(LanguageKey::FromData(next.type == EventInfoType::Drag ? "DRAG" : "FREESTYLE"));
    progress_->event1stPlace->text = CashText(Prizes::ForEvent(level, 1).Cash());
    picture_ = co_await LevelRenderTexture::Create(level.prefab);
    progress_->eventDisplay->texture = picture_.Get();

    using enum MechanicalFailureScope;
    progress_->mechanicalFailures->SetQuietly(MechanicalFailures::Enabled(Championship));
    buttons_.push_back(
        progress_->mechanicalFailures->changed.Add([](bool on) { MechanicalFailures::SetEnabled(Championship, on); }));
    buttons_.push_back(progress_->race->clicked.Add([this] { RaceDelegate(); }));
    buttons_.push_back(progress_->back->clicked.Add([this] { BackDelegate(); }));
}

void GameModeChampionship::RaceDelegate() {
    buttons_.clear();  // so that a second tap doesn't start another event
    SoundManager::Play("TAP");
    const EventInfo& next = events_[std::size_t(results_.nextEvent)];
    GameModeMachine& machine = *GameModeMachine::Instance();
    if (next.type == EventInfoType::Drag) machine.SetMode(std::make_shared<GameModeDrag>(next.level, results_, false));
    else machine.SetMode(std::make_shared<GameModeFreestyle>(next.level, results_, true));
}

void GameModeChampionship::BackDelegate() {
    buttons_.clear();
    SoundManager::Play("TAP");
    GameModeMachine::Instance()->SetMode(std::make_shared<GameModeMainMenu>(Database::profile->truck));
}

void GameModeChampionship::ManualUpdate(GameModeMachine&) {
    if (buttons_.empty()) return;
    // a click beside the button has taken its focus, and Enter would do nothing
    if (!canvas::EventData().Selected()) SelectWayOn();
    if (PlayerActions::cancel.IsDown()) BackDelegate();
}

// ---- After the last

void GameModeChampionship::ShowSummary() {
    progress_->ladder->SetActive(false);
    progress_->endChampionship->SetActive(true);
    progress_->championshipLogo.at(std::size_t(championship_.oid - 1))->GetObject().SetActive(true);
    progress_->endLadder->UpdateLadder(entrants_, kEntrants);
    ShowTrophies();

    const auto place = std::ranges::find(entrants_, true, &ChampionshipEntrant::isPlayer) - entrants_.begin();
    progress_->position->text = Language::GetTranslation(
        LanguageKey("championship_position_ordinal", "{0} POSITION").With(OrdinalKey(int(place) + 1)));
    const Prize prize = Prizes::ForChampionship(championship_, int(place) + 1);
    const bool isLast = std::ranges::all_of(DatabaseAssets::AllChampionships, [this](const ChampionshipInfo& each) {
        // This run hasn't been stored as finished yet
        return Database::HasDriven(each.oid) != (each.oid == championship_.oid);
    });
    results_.finished = DateTime::Now();
    Database::SaveTogether([&] {
        Database::StoreObject(results_);
        Database::EarnCash(prize.Cash(), "championship");
    });
    progress_->winnings->SetCash(prize.amount, prize.times);
    buttons_.push_back(progress_->endScreen->clicked.Add([this, isLast] { isLast ? CloseLast() : BackDelegate(); }));
}

void GameModeChampionship::CloseLast() {
    buttons_.clear();
    InfoDialogBuilder::Create({"career_last_championship",
                               "That was the last championship: you have driven them all!\n\nIf you want more, leagues and "
                               "levels that players build are waiting under PLAY, and so are the players themselves."})
        .WithDialogCloseCallback([this, life = CancellationToken()] {
            if (!life.Requested()) BackDelegate();
        })
        .Build(CancellationToken());
}

// Trophies of drag events stand in the first half of the places, all others in the second.
void GameModeChampionship::ShowTrophies() {
    for (const auto& trophy : progress_->trophies) trophy->Hide();
    const std::size_t half = progress_->trophies.size() / 2;
    std::size_t used[2] = {};
    for (std::size_t event = 0; event < events_.size(); event++) {
        const bool second = events_[event].type != EventInfoType::Drag;
        if (used[second] == half) continue;
        UITrophy& trophy = *progress_->trophies[second * half + used[second]++];
        trophy.GetObject().SetActive(true);
        trophy.Set(event < results_.eventTrophies.size() ? results_.eventTrophies[event] : 0);
    }
}

}  // namespace game
