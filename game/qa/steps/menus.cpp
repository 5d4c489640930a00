// Short cuts for tours that are not about the main menu. Each waits until the game has started.
//     own truck 7                      the player has it, and has chosen it. Say it after `join`: a new player's menu offers
//                                      only trucks they can pay, and chooses one of those when somebody signs in
//     own trucks 75                    so many, with those that everybody has
//     own parts 7                      the best that this truck can have
//     own cash 500000                  the player has exactly so much
//     own points 100                   who is signed in has earned so many social points, as long as the game runs
//     own level 3                      the arena is unlocked
//     own championships 4              the player has driven so many to their end, the first one not among them
//     own events 15                    so many more events of the player's first championship are over, all won
//     enter mode GameModeFreestyle 3   in that arena, or else the first; waits until the game has settled there
//     enter mode GameModeLiveryDesigner 2   with a new truck, of the second body that can be painted
//     enter mode GameModeLevelEditor   with the first template, or that of a number, and without what was left unsaved
//     expect same anew                 whoever leaves the menu or garage and comes back reads the same texts as now
//     expect cash 15000 20000          the player soon has at least the first amount, and at most the second
//     visit PlayButton replaysButton   from the main menu by these buttons, takes a picture, and goes back by Escape alone
#include <algorithm>
#include <ranges>

#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/ui/survey.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/store/championships.h"
#include "game/data/store/database.h"
#include "game/data/store/levels.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/data/store/upgrades.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/modes/career/game_mode_freestyle.h"
#include "game/modes/career/game_mode_practice.h"
#include "game/modes/career/knockout/game_mode_knockout.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/modes/match/game_mode_multiplayer.h"
#include "game/modes/menus/game_mode_garage.h"
#include "game/modes/menus/game_mode_livery_designer.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/online/backend/account.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;
using Mode = std::shared_ptr<GameModeBase>;

const TruckAsset& NewPaintedTruck(int body) {
    return *Database::Truck(Database::SetUnlockedLivery(*DatabaseAssets::AllLiveryTemplates.at(std::size_t(body) - 1)));
}

struct Entrance {
    std::string_view name;
    Mode (*make)(int level);
};
const Entrance kEntrances[] = {
    {"GameModeMainMenu", [](int) -> Mode { return std::make_shared<GameModeMainMenu>(); }},
    {"GameModeGarage", [](int) -> Mode { return std::make_shared<GameModeGarage>(); }},
    {"GameModeLiveryDesigner", [](int n) -> Mode { return std::make_shared<GameModeLiveryDesigner>(&NewPaintedTruck(n)); }},
    {"GameModeMultiplayerMainMenu", [](int) -> Mode { return std::make_shared<GameModeMultiplayerMainMenu>(); }},
    {"GameModeLevelEditor",
     [](int n) -> Mode { return std::make_shared<GameModeLevelEditor>(LocalLevels::Templates().at(n - 1)); }},
    {"GameModeDrag", [](int level) -> Mode { return std::make_shared<GameModeDrag>(level, true, false); }},
    {"GameModeSideBySide", [](int level) -> Mode { return std::make_shared<GameModeSideBySide>(level, false); }},
    {"GameModePractice", [](int level) -> Mode { return std::make_shared<GameModePractice>(level, true, false); }},
    {"GameModeFreestyle", [](int level) -> Mode { return std::make_shared<GameModeFreestyle>(level, true, false); }},
};

Task<> Started() {
    constexpr double kLongestQuestion = 60;  // seconds. Some modes ask the player something before they open
    const double begun = Time::Real();
    double latest = begun + kLongestQuestion;
    for (; !GameModeMachine::Instance() || !GameModeMachine::loaded || GameModeMachine::loading; co_await NextFrame()) {
        if (!GameModeMachine::Instance() && Time::Real() > begun + kLongestQuestion)
            throw Error("The menus never open here, as after \"load scene\"");
        if (!UXMLDialog::TopModal()) latest = Time::Real() + kLongestQuestion;
        if (Time::Real() > latest) throw Error("The game asks something, and waits for an answer");
    }
}

void WinEvents(int count) {
    ChampionshipResults run = Database::FindUnfinishedChampionship(1).value();
    std::vector<int> positions;
    for (const ChampionshipEntrant& entrant : Database::FindChampionshipEntrants(run.oid))
        positions.insert(entrant.isPlayer ? positions.begin() : positions.end(), entrant.truck);
    while (count-- > 0) Database::AddChampionshipResults(run, positions);
}

void DriveChampionships(int count) {
    for (const ChampionshipInfo& championship :
         DatabaseAssets::AllChampionships | std::views::drop(1) | std::views::take(count)) {
        ChampionshipResults run;
        run.championship = championship.oid;
        run.nextEvent = int(Database::Events(championship.oid).size());
        run.finished = DateTime::Now();
        Database::StoreObjects(run);
    }
}

void OwnTrucks(int count) {
    int missing = count - int(Database::UnlockedTrucks().size());
    for (const TruckAsset* truck : Database::Trucks())
        if (!Database::IsTruckUnlocked(truck->oid) && missing-- > 0) Database::SetUnlockedTruck(truck->oid);
}

Task<> Own(Words words) {
    if (words.size() != 2) throw ArgumentError("Say truck, cash or level, and a number");
    co_await Started();
    const int number = std::stoi(words[1]);
    if (words[0] == "truck") {
        Database::SetUnlockedTruck(number);
        Database::profile->truck = number;
    } else if (words[0] == "parts") Database::AttachFullPowerUpgrades(number);
    else if (words[0] == "cash") Database::profile->AddCash(number - Database::profile->cash());
    else if (words[0] == "trucks") OwnTrucks(number);
    else if (words[0] == "points") ParseAccountAPI::User()->SetClaimedSocialPoints(number);
    else if (words[0] == "level") Database::SetUnlockedLevel(number);
    else if (words[0] == "championships") DriveChampionships(number);
    else if (words[0] == "events") WinEvents(number);
    else throw ArgumentError("Nobody can own " + words[0]);
    Database::SaveProfile();
}

// Declines to restore unsaved levels. The editor asks about each of them while it opens, and would wait for ever.
Task<> TurnDownDrafts() {
    for (;; co_await RealSeconds(0.5))
        if (ui::IsShown("Recover Unsaved Changes")) co_await TourStep::Find("click")->run({"deny"});
}

Task<> EnterMode(Words words) {
    const auto entrance = std::ranges::find(kEntrances, words.empty() ? "" : words[0], &Entrance::name);
    if (entrance == std::end(kEntrances)) throw ArgumentError("Say the name of a mode");
    const Task<> answers = TurnDownDrafts();  // answers questions until the mode is entered
    co_await Started();
    co_await GameModeMachine::Instance()->ChangeModeAsync(entrance->make(words.size() > 1 ? std::stoi(words[1]) : 1));
    for (int frame = 0; frame < 3; frame++) co_await NextFrame();  // the loading screen keeps the keys for a few frames
}

// What a screen shows and what is stored must not differ.
Task<> ExpectSameAnew(Words) {
    constexpr double kPatience = 10;  // seconds, since some texts come from a server
    const auto read = [] {
        std::vector<std::string> texts = ui::FindTexts();
        std::ranges::sort(texts);
        return texts;
    };
    const std::vector<std::string> before = read();
    co_await EnterMode({GameModeMachine::Instance()->mode->typeName});
    std::vector<std::string> now = read();
    for (const double latest = Time::Real() + kPatience; now != before; now = read(), co_await NextFrame()) {
        if (Time::Real() < latest) continue;
        std::string apart = "The texts differ:";
        std::vector<std::string> only;
        std::ranges::set_symmetric_difference(before, now, std::back_inserter(only));
        for (const std::string& text : only) apart += " \"" + text + '"';
        throw Error(apart);
    }
}

Task<> ExpectCash(Words words) {
    if (words.size() != 2) throw ArgumentError("Say the least and the most");
    co_await Started();
    constexpr double kPatience = 10;  // seconds, since a server may have to say first what was won
    const int least = std::stoi(words[0]), most = std::stoi(words[1]);
    const auto cash = [] { return Database::profile->cash(); };
    for (const double latest = Time::Real() + kPatience; cash() < least || cash() > most; co_await NextFrame())
        if (Time::Real() > latest) throw Error("The player has " + std::to_string(cash()));
}

bool IsMenuFree() {
    const auto& menu = GameModeMainMenu::instance;
    return menu && GameModeMainMenu::state == GameModeMainMenuState::Truck && ScreenIsFree() && !GameModeMachine::loading;
}

Task<> Visit(Words buttons) {
    if (buttons.empty()) throw ArgumentError("Say the names of buttons");
    const auto step = [](const char* name, std::string word) { return TourStep::Find(name)->run({std::move(word)}); };
    for (const std::string& button : buttons) {
        co_await step("click", button);
        co_await RealSeconds(0.8);
    }
    co_await step("picture", buttons.back() + ".png");
    for (int tries = 0; !IsMenuFree(); tries++) {
        if (tries == 30) throw Error("No way leads back");
        co_await step("keys", "Escape");
        co_await RealSeconds(0.5);
    }
}

const TourStep visit{"visit", &Visit}, expectSameAnew{"expect same anew", &ExpectSameAnew};
const TourStep own{"own", &Own}, enterMode{"enter mode", &EnterMode}, expectCash{"expect cash", &ExpectCash};

}  // namespace
}  // namespace game
