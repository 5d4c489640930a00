// Tools that concern the whole game. A tool for one feature is in that feature's folder.
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/driving/failures/damage_debug_panel.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/qa/debug_tool.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/qa/goals/goal_hud.h"

using namespace engine;

namespace game {
namespace {

void OwnEverything() {
    for (const TruckAsset* truck : Database::Trucks())
        if (!Database::IsTruckUnlocked(truck->oid)) Database::SetUnlockedTruck(truck->oid);
}

const DebugTool cash{kForTeam, "Career", "Give $100,000", [] { Database::profile->AddCash(100'000); }},
    trucks{kForTeam, "Career", "Own all trucks", &OwnEverything};
const DebugTool speed{kForTeam,
                      "Time",
                      "Speed",
                      0,
                      4,
                      [] { return double(Timescale::Normal()); },
                      [](double scale) { Timescale::SetNormal(float(scale)); }};
const DebugTool damage{kForTeam, "Driving", "Damage panel (F5)", [] { DamageDebugPanel::Ensure(); },
                       "Breaks and mends parts of the player's truck"};
const DebugTool matches{kForTeam,
                        "Multiplayer",
                        "Matches for one player",
                        &FusionUtility::IsDebugMode,
                        &FusionUtility::SetDebugMode,
                        "Rooms start without waiting for others"};
const DebugTool goals{kForTeam,
                      "Testing",
                      "Show open goals",
                      &SnagwireGoalHud::IsEnabled,
                      &SnagwireGoalHud::SetEnabled,
                      "Features that nobody has yet seen work"};

}  // namespace
}  // namespace game
