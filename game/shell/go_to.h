#pragma once

#include <functional>
#include <memory>
#include <string>

#include "game/shell/game_mode_machine.h"

namespace game {
class PublishedLevel;

struct LeagueRun;
struct ReplayRecording;
struct TruckAsset;

// Ways into modes, for screens that stand below them and cannot name their classes:
//     GoTo::Garage();
// The file of each mode says what its way makes:
//     static const GoTo::Leads garage{GoTo::Garage, [] { return std::make_shared<GameModeGarage>(); }};
namespace GoTo {

template <class... What> struct Way {
    std::function<std::shared_ptr<GameModeBase>(What...)> make;

    void operator()(What... what) const { GameModeMachine::Instance()->SetMode(make(std::move(what)...)); }
};

struct Leads {
    template <class... What, class Make> Leads(Way<What...>& way, Make make) { way.make = std::move(make); }
};

inline Way<> MainMenu;                           // brings the truck of the player's profile
inline Way<> Garage;                             // brings the player's present truck
inline Way<const TruckAsset*> LiveryDesigner;    // leaving it leads to the main menu
inline Way<std::function<void()>> GarageBefore;  // calls the function when the player leaves the garage
inline Way<std::shared_ptr<PublishedLevel>, std::string> PlayersLevel;  // the level, and the tag of the mode to play it in
inline Way<std::shared_ptr<const LeagueRun>> LeagueEvent;
inline Way<std::shared_ptr<ReplayRecording>> Replay;
inline Way<> Multiplayer;  // its menu; a session that is open ends

}  // namespace GoTo
}  // namespace game
