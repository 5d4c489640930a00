// What holds in free roam whenever a tour is there, whatever it looks for: what an event has brought goes with it, and displays show
// who is there.
#include <algorithm>
#include <ranges>

#include "engine/net/session/session.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/cameras/drone_camera.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/ui/menu_keys.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/events/collect_krb.h"
#include "game/modes/roam/events/prop_hunt.h"
#include "game/modes/roam/freeroam_events.h"
#include "game/modes/roam/winner_camera.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/qa/steps/lasting_rule.h"
#include "game/screens/customisation/flags.h"
#include "game/screens/roam/freeroam_hud.h"
#include "game/screens/roam/freeroam_map.h"

using namespace engine;

namespace game {
namespace {

using prop_hunt::PropHuntMode;
using Phase = FreeroamEventPhase;

FreeroamEvents* Events() {  // nullptr: the player isn't in free roam
    FreeroamEvents* const events = FreeroamEvents::current.Get();
    return events && events->Network() && NetworkTruck::local ? events : nullptr;
}
bool Goes(const FreeroamEvents& events) { return events.IsActive() || events.Phase() == Phase::Countdown; }
bool IsOver(const FreeroamEvents& events) { return events.Phase() == Phase::Cooldown || events.Phase() == Phase::Idle; }

int CountShown(const doc::Ptr<doc::Element>& list, doc::Word cls) {
    const auto isShown = [&](const auto& one) { return one->Has(cls) && !one->Has("hidden"); };
    return list ? int(std::ranges::count_if(list->Children(), isShown)) : 0;
}

// ---- What ends with an event

bool PanelRemains() {
    const FreeroamEvents* const events = Events();
    const auto* const hud = events && !Goes(*events) ? Find::First<FreeroamHudController>() : nullptr;
    return hud && hud->IsReady() && !hud->Root()->Find("ev-widget-slot")->Children().empty();
}

bool ThingsRemain() {
    const FreeroamEvents* const events = Events();
    if (!events || !(IsOver(*events) || Goes(*events))) return false;
    const auto things = Find::All<NetworkEventZone>().size() + Find::All<NetworkEventProp>().size();
    return int(things) > (IsOver(*events) ? 0 : events->ObjectiveCount());
}

bool BotsRemain() {
    const FreeroamEvents* const events = Events();
    return events && IsOver(*events) && !NetworkEntity::Bots().empty();
}

bool FlagsAreWrong() {  // letters fly in place of the truck's own flags, and those come back
    const FreeroamEvents* const events = Events();
    const bool flies = events && Goes(*events) && events->EventType() == FreeroamEventType::CollectKRB;
    if (!events || !(flies || IsOver(*events))) return false;
    const auto isWrong = [&](const NetworkTruck& truck, int letters) {
        const auto* const flags =
            truck.carController ? truck.carController->Get<Reward_Flag>(Where::Below, Inactive::Include) : nullptr;
        if (!flags) return false;
        const struct {
            FlagPosition place;
            bool own;
        } poles[] = {{FlagPosition::Left, flags->flagEnabledLeft},
                     {FlagPosition::Center, flags->flagEnabledCenter},
                     {FlagPosition::Right, flags->flagEnabledRight}};
        return std::ranges::any_of(std::views::iota(0, CollectKRBMode::kLetters), [&](int i) {
            const FlagPole* const pole = flags->SlotObject(poles[i].place);
            return pole && pole->GetObject().ActiveSelf() != (flies ? bool(letters >> i & 1) : poles[i].own);
        });
    };
    if (!flies) return isWrong(*NetworkTruck::local, 0);
    for (const int slot : events->JoinedSlots(true)) {
        const EventParticipant one = *events->TryGetParticipant(slot);
        const NetworkTruck* const truck = events->TryGetParticipantTruck(one);
        if (truck && isWrong(*truck, one.letterMask)) return true;
    }
    return false;
}

// Whoever drives sees their truck, unless it is disguised as a prop.
bool TruckIsInvisible() {
    FreeroamEvents* const events = Events();
    const TruckRoot* const truck = events ? NetworkTruck::LocalCarController() : nullptr;
    if (!truck || !truck->isInit) return false;
    const auto self = events->TryGetLocalParticipant();
    const EventModeBase* const mode = events->CurrentMode();
    if (self && mode && Goes(*events) && mode->IsConcealed(*events, *self)) return false;
    return std::ranges::none_of(truck->GetObject().GetAll<Renderer>(Where::Below), &Renderer::Enabled);
}

bool LiesBelowDeck() {  // and can't take part in the hunt any more
    const FreeroamEvents* const events = Events();
    const bool hunts = events && events->IsActive() && events->EventType() == FreeroamEventType::PropHunt;
    return hunts && events->LocalIsParticipant() &&
           NetworkTruck::local->GetTransform().Position().y < PropHuntMode::DeckCenter(*events).y - PropHuntMode::kFalls;
}

// ---- Who has won

bool WinnerIsMissing() {
    const FreeroamEvents* const events = Events();
    if (!events || events->Phase() != Phase::Results || events->TryGetEventWinner()) return false;
    for (const int slot : events->JoinedSlots())
        if (events->TryGetParticipant(slot)->score > 0) return true;
    return false;
}

// ---- What the player sees

// Arrows over trucks: only over those that have a role now, and never over the player's own.
bool MarksAreTooMany() {
    FreeroamEvents* const events = Events();
    const SceneObject* const kit = events ? Find::ByName("FreeroamEventOverhead") : nullptr;
    const EventModeBase* const mode = kit ? events->CurrentMode() : nullptr;
    if (!mode) return false;
    const auto marks = std::ranges::count_if(
        kit->GetTransform().Children(), [](const Transform* part) { return part->GetObject().Name() == "EventMarker"; });
    int wanted = events->Phase() == Phase::Results ? 1 : 0;
    if (Goes(*events))
        for (const int slot : events->JoinedSlots(true)) {
            const EventParticipant one = *events->TryGetParticipant(slot);
            wanted += !events->IsLocal(one) && mode->RoleOf(*events, one) != EventRole::Neutral;
        }
    return marks > wanted;
}

bool BeaconIsWrong() {  // the light where players join stands there until the event begins
    const FreeroamEvents* const events = Events();
    const SceneObject* const kit = events ? Find::ByName("FreeroamEventOverhead") : nullptr;
    if (!kit) return false;
    const bool comes = events->Phase() == Phase::Announce || events->Phase() == Phase::Joining;
    return std::ranges::any_of(kit->GetTransform().Children(), [&](const Transform* part) {
        return part->GetObject().Name() == "EventBeam" && part->GetObject().ActiveSelf() != comes;
    });
}

// Who has lost sees the winner while the results are shown, and then their own truck again.
bool WinnerIsSeenByWrongOnes() {
    const FreeroamEvents* const events = Events();
    if (!events || !ScreenIsFree() || FreeroamMap::opened || Find::First<RuntimeDroneCamera>()) return false;
    const auto winner = events->Phase() == Phase::Results ? events->TryGetEventWinner() : std::nullopt;
    const bool looks =
        winner && events->TryGetLocalParticipant() && !events->LocalIsWinner() && events->TryGetParticipantTruck(*winner);
    const CameraBase* const camera = Generator::Cameras::CurrentCamera();
    return camera && (camera->displayName == kWinnerCamera) != looks;
}

bool StandingsAreWrong() {
    const FreeroamEvents* const events = Events();
    const auto* const hud = events && Goes(*events) ? Find::First<FreeroamHudController>() : nullptr;
    if (!hud || !hud->IsReady()) return false;
    constexpr int kRows = 5;
    const auto list = hud->Root()->Find("ev-standings-list");
    const bool lacksSelf = events->TryGetLocalParticipant() && !list->Find({}, "ev-row--self");
    return lacksSelf || CountShown(list, "ev-row") != std::min(kRows, int(events->GetStandingsSnapshot().size()));
}

int OthersInSight(const FreeroamEvents& events) {
    return int(NetworkEntity::GetTrucks().size()) - 1 - int(events.ConcealedTrucks().size());
}

bool CompassIsWrong() {
    const FreeroamEvents* const events = Events();
    const auto* const hud = events ? Find::First<FreeroamHudController>() : nullptr;
    const auto strip = hud && hud->IsReady() ? hud->Root()->Find("compass") : nullptr;
    return strip && !strip->Has("hidden") && int(strip->FindAll({}, "compass-entry").size()) != OthersInSight(*events);
}

bool MapIsWrong() {
    const FreeroamEvents* const events = Events();
    const auto* const map = events ? Find::First<FreeroamMap>() : nullptr;
    return map && map->IsOpen() &&
           int(map->Root()->Find("map-image")->FindAll({}, "map-marker").size()) != OthersInSight(*events) + 1;
}

bool PeepsThroughBlindfold() {
    FreeroamEvents* const events = Events();
    const auto self = events ? events->TryGetLocalParticipant() : std::nullopt;
    const EventModeBase* const mode = self ? events->CurrentMode() : nullptr;
    const Camera* const eyes = Generator::Cameras::CurrentRenderCamera();
    return mode && eyes && eyes->Mask() && mode->IsBlindfolded(*events, *self);
}

bool TricksRemain() {  // of a combo that has landed. Those that earn nothing may stay
    static doc::Ptr<doc::Element> listed;
    const FreeroamEvents* const events = Events();
    const TruckRoot* const truck = events && events->IsActive() ? NetworkTruck::LocalCarController() : nullptr;
    const auto* const hud = truck && truck->isInit ? Find::First<FreeroamHudController>() : nullptr;
    const auto list = hud && hud->IsReady() ? hud->Root()->Find("trick-feed") : nullptr;
    const auto first = list && !list->Children().empty() ? list->Children().front() : nullptr;
    if (!first || truck->trickController->score >= 1) listed = first;
    return first && truck->trickController->score < 1 && first == listed;
}

bool TricksDontCount() {  // the host knows only what each game tells it
    const FreeroamEvents* const events = Events();
    const TruckRoot* const truck = events && events->IsActive() ? NetworkTruck::LocalCarController() : nullptr;
    return truck && truck->isInit && truck->trickController->score < 1 &&
           truck->trickController->total != NetworkTruck::local->TotalScore();
}

bool StartsElsewhere() {
    constexpr float kBeyond = 20;  // metres outside of the event's area: there, players are called back
    const FreeroamEvents* const events = Events();
    return events && events->Phase() == Phase::Countdown && events->LocalIsParticipant() &&
           EventModeBase::DistXZ(NetworkTruck::local->GetTransform().Position(), events->EventCenter()) >
               events->EventRadius() + kBeyond;
}

bool SeesNothing() { return Events() && !Generator::Cameras::CurrentRenderCamera(); }

// ---- Bots

// Whether the same bot is still so, and not one after the other.
template <bool (*kIsSo)(const NetworkTruck&)> bool ABotStays() {
    static Ref<NetworkTruck> known;
    const FreeroamEvents* const events = Events();
    NetworkTruck* first = nullptr;
    if (events && events->IsActive() && events->IsEventHost())
        for (const int slot : events->JoinedSlots()) {
            const EventParticipant one = *events->TryGetParticipant(slot);
            NetworkTruck* const truck = one.IsBot() ? events->TryGetParticipantTruck(one) : nullptr;
            if (!truck || !truck->IsMine() || !truck->carController->isInit || !kIsSo(*truck)) continue;
            if (truck == known.Get()) return true;
            if (!first) first = truck;
        }
    known = first;
    return false;
}

bool Lies(const NetworkTruck& truck) { return truck.GetTransform().Up().y < 0.3f; }
bool PushesInVain(const NetworkTruck& truck) {
    constexpr float kHard = 0.4f, kStands = 0.3f;  // m/s
    return truck.throttle > kHard && truck.braking < kHard && Length(truck.Get<Body>()->Velocity()) < kStands;
}

// ---- Who is here

bool CountsAsBuilder() {
    const NetworkPlayer* const own = Events() ? NetworkPlayer::local.Get() : nullptr;
    return own && own->Network() && own->isBuilding && !RuntimeSceneEditor::IsRunning();
}

bool TruckIsLeft() {  // of a player who has gone
    const FreeroamEvents* const events = Events();
    if (!events) return false;
    const auto here = events->Network()->Session().Players();
    return std::ranges::any_of(NetworkEntity::GetTrucks(), [&](const NetworkTruck* truck) {
        const PlayerRef owner = truck->ownerPlayerRef;
        return owner && !std::ranges::count(here, owner);
    });
}

const LastingRule rules[] = {
    {&PanelRemains, "The event is over, but its panel is still shown"},
    {&ThingsRemain, "Things are left in the level that belong to no event any more"},
    {&BotsRemain, "The event is over, but its bots are still there"},
    {&FlagsAreWrong, "A truck doesn't fly the flags that it should: letters during their event, else its own"},
    {&TruckIsInvisible, "The player drives a truck that can't be seen"},
    {&LiesBelowDeck, "The player has fallen off the deck, and isn't put back"},
    {&WinnerIsMissing, "Somebody has scored, but nobody has won"},
    {&MarksAreTooMany, "An arrow stands over a truck that has no role in the event"},
    {&BeaconIsWrong, "The light where players join an event isn't there, or still is"},
    {&WinnerIsSeenByWrongOnes, "Who has lost doesn't see the winner, or somebody else does"},
    {&StandingsAreWrong, "The standings list others than those who take part, or not the player"},
    {&CompassIsWrong, "The compass shows more or fewer drivers than there are to see"},
    {&MapIsWrong, "The map shows more or fewer trucks than there are to see"},
    {&PeepsThroughBlindfold, "The player is blindfolded, and sees the world"},
    {&TricksRemain, "The combo has landed, but its tricks are still listed"},
    {&TricksDontCount, "The player's tricks have earned points, and the event doesn't know"},
    {&StartsElsewhere, "The event is about to begin, but the player isn't at its start"},
    {&SeesNothing, "The player is in free roam, but no camera shows it"},
    {&ABotStays<&Lies>, "A bot lies on its side, and nobody puts it back"},
    {&ABotStays<&PushesInVain>, "A bot pushes against something, and doesn't back out"},
    {&CountsAsBuilder, "The player doesn't build any more, but events still leave them alone"},
    {&TruckIsLeft, "The truck of somebody who has gone is still there"},
};

}  // namespace
}  // namespace game
