// Who takes part in an event: humans, players who have lost the connection, and bots.
#include <algorithm>
#include <ranges>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/trucks.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/roam/freeroam_events.h"
#include "game/modes/roam/start_places.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"

using namespace engine;

namespace game {

static constexpr double kAwayGrace = 60;  // seconds
static constexpr float kLift = 1.5f;

// ---- Asking

int FreeroamEvents::SlotOfPlayer(PlayerRef player) const {
    if (!Network() || !player) return -1;
    for (int slot = 0; slot < kParticipants; slot++)
        if (netParticipants_[slot].player == player) return slot;
    return -1;
}

int FreeroamEvents::JoinedCount() const {
    int count = 0;
    for (const EventParticipant one : netParticipants_)
        count += !one.IsEmpty() && one.Has(Flag::Joined) && !one.Has(Flag::Eliminated);
    return count;
}

int FreeroamEvents::CountHumanParticipants() const {
    int count = 0;
    for (const EventParticipant one : netParticipants_) count += !one.IsEmpty() && one.Has(Flag::Joined) && !one.IsBot();
    return count;
}

bool FreeroamEvents::LocalIsParticipant() const {
    const auto own = TryGetLocalParticipant();
    return own && own->Has(Flag::Joined) && !own->Has(Flag::Eliminated);
}

bool FreeroamEvents::EventTeleportLocked() const {
    return LocalIsParticipant() && (Phase() == FreeroamEventPhase::Countdown || Phase() == FreeroamEventPhase::Active);
}

std::vector<uint32_t> FreeroamEvents::ConcealedTrucks() const {
    std::vector<uint32_t> all;
    if (!mode_ || !IsActive()) return all;
    for (const int slot : JoinedSlots()) {
        const EventParticipant one = netParticipants_[slot];
        if (const NetworkTruck* const truck = TryGetParticipantTruck(one);
            truck && !IsLocal(one) && mode_->IsConcealed(*this, one))
            all.push_back(truck->Network()->Id().raw);
    }
    return all;
}

std::vector<EventParticipant> FreeroamEvents::GetStandingsSnapshot() const {
    std::vector<EventParticipant> all;
    for (const EventParticipant one : netParticipants_)
        if (!one.IsEmpty() && one.Has(Flag::Joined))
            all.insert(std::ranges::upper_bound(all, one.standing, std::greater(), &EventParticipant::standing), one);
    return all;
}

// ---- Humans

// Names are remembered, since standings also list players who have left.
void FreeroamEvents::RememberNames() {
    for (int slot = 0; slot < kParticipants; slot++) {
        const EventParticipant one = netParticipants_[slot];
        if (one.IsEmpty()) names_[std::size_t(slot)] = {};
        if (one.IsEmpty() || one.IsBot() || one.IsAway()) continue;
        if (const NetworkPlayer* const player = NetworkPlayer::GetPlayer(one.player))
            names_[std::size_t(slot)] = player->KnownName();
    }
}

static uint64_t StableIdOf(PlayerRef player) {
    const NetworkPlayer* const one = NetworkPlayer::GetPlayer(player);
    if (!one) return 0;
    const std::string account = one->Account();  // players without an account are identified by their name
    return EventParticipant::StableIdFor(account.empty() ? "name " + one->KnownName().Text() : account);
}

void FreeroamEvents::JoinActiveEvent() {
    joinsSoon_ = Phase() == FreeroamEventPhase::Announce;
    if (Network() && Phase() == FreeroamEventPhase::Joining) rpcRequestJoinEvent_();
}
void FreeroamEvents::LeaveActiveEvent() {
    if (Network() && LocalIsParticipant()) rpcRequestLeaveEvent_();
}
void FreeroamEvents::RequestJoin(Sender sender) {
    if (Phase() == FreeroamEventPhase::Joining) AddHuman(sender.player);
}
void FreeroamEvents::RequestLeave(Sender sender) {
    if (const int slot = SlotOfPlayer(sender.player); slot >= 0) netParticipants_.Set(slot, {});
}

void FreeroamEvents::AddHuman(PlayerRef player) {
    if (!player || SlotOfPlayer(player) >= 0) return;
    const uint64_t id = StableIdOf(player);
    int free = -1;
    for (int slot = kParticipants - 1; slot >= 0; slot--) {
        EventParticipant one = netParticipants_[slot];
        if (one.IsEmpty()) free = slot;
        if (one.IsEmpty() || !id || !one.IsAway() || one.stableId != id) continue;
        one.player = player, one.awayTick = 0;
        one.SetFlag(Flag::Away, false);
        return netParticipants_.Set(slot, one);
    }
    EventParticipant fresh{.player = player, .flags = Flag::Joined};
    fresh.stableId = id;
    if (free >= 0) netParticipants_.Set(free, fresh);
}

// Whoever drives up to the event's place takes part in it.
void FreeroamEvents::ProximityJoin() {
    for (const NetworkPlayer* const player : NetworkEntity::Players())
        if (const NetworkTruck* const truck = player->isBuilding ? nullptr : player->Truck();
            truck && EventModeBase::DistXZ(truck->GetTransform().Position(), EventCenter()) <= kJoinReach)
            AddHuman(player->InputAuth());
}

// Players who lose the connection keep their place for a while. They get it back by their account, even with another player
// number.
void FreeroamEvents::ReconcilePresence() {
    const List<PlayerRef> here = Network()->Session().Players();
    for (int slot = 0; slot < kParticipants; slot++) {
        EventParticipant one = netParticipants_[slot];
        if (one.IsEmpty() || one.IsBot()) continue;
        const bool present =
            std::ranges::count(here, one.player) > 0 && (!one.stableId || one.stableId == StableIdOf(one.player));
        if (!present && one.stableId) {
            const auto back = std::ranges::find_if(
                here, [&](PlayerRef player) { return SlotOfPlayer(player) < 0 && StableIdOf(player) == one.stableId; });
            if (back != here.end()) {
                one.player = *back, one.awayTick = 0;
                one.SetFlag(Flag::Away, false);
                netParticipants_.Set(slot, one);
                continue;
            }
        }
        if (present == !one.IsAway()) {
            if (!present && Since(one.awayTick) > kAwayGrace) netParticipants_.Set(slot, {});
            continue;
        }
        if (std::ranges::count(here, one.player))
            one.player = NetworkPlayer::NobodyAt(slot);  // another player has their number now
        one.SetFlag(Flag::Away, !present);
        one.awayTick = present ? 0 : CurrentTick();
        netParticipants_.Set(slot, one);
    }
}

// Until the start all trucks stay where they were placed: no driving off, no rolling down a slope.
void FreeroamEvents::KeepAtStart(bool kept) {
    if (!kept && !keepsAtStart_) return;
    keepsAtStart_ = kept;
    for (const NetworkTruck* const truck : NetworkEntity::GetTrucks()) {
        if (!truck->IsMine() || !truck->carController || !truck->carController->isInit) continue;
        const auto isHis = [&](int slot) { return TryGetParticipantTruck(netParticipants_[slot]) == truck; };
        truck->carController->hold->KeepOnSpot(kept && std::ranges::any_of(std::views::iota(0, kParticipants), isHis));
    }
}

// ---- Bots

// Counts those that are there, since a former host may have made some already.
int FreeroamEvents::MissingBots() const {
    int players = 0, bots = 0;
    for (const EventParticipant one : netParticipants_) one.IsBot() ? bots++ : players += !one.IsEmpty();
    return std::min(kParticipants - players, netBotFill_.Get()) - bots;
}

static constexpr const char* kBotNames[] = {"Dusty Rhoades", "Mud Marlene",  "Big Earl",    "Clutch Cassidy",
                                            "Nitro Nan",     "Axle Greaser", "Rusty Bolt",  "Diesel Dot",
                                            "Turbo Ted",     "Gravel Greta", "Hank Hubcap", "Jumpin' June"};

void FreeroamEvents::SpawnBot() {
    const int place = JoinedCount(), count = place + MissingBots();
    int free = 0;
    while (!netParticipants_[free].IsEmpty()) free++;
    NetworkBot& bot = FusionUtility::instance->SpawnNetworkBot();
    bot.username = kBotNames[(std::size_t(netPhaseStartTick_) + std::size_t(place)) % std::size(kBotNames)];
    const auto [start, heading] = mode_ ? StartPlaceOf(*mode_, *this, place, count) : StartPlace{EventCenter(), Quat()};
    const auto trucks = Database::Trucks(1, false, nullptr);
    bot.SpawnTruck(start + Vec3::Up() * kLift, heading, trucks.empty() ? nullptr : trucks.front());
    netParticipants_.Set(free, {.entity = bot.entityId, .flags = Flag::Joined | Flag::Bot});
    pilots_[std::size_t(free)] = {};
}

void FreeroamEvents::DriveBots() {
    for (int slot = 0; slot < kParticipants; slot++) {
        const EventParticipant bot = netParticipants_[slot];
        NetworkTruck* const truck = bot.IsBot() ? TryGetParticipantTruck(bot) : nullptr;
        if (!truck || !truck->IsMine() || !truck->carController->isInit) continue;
        const TruckRoot& car = *truck->carController;
        const BotPilot::Pedals pedals =
            mode_ && IsActive() && !bot.Has(Flag::Eliminated)
                ? pilots_[std::size_t(slot)].Drive(car, mode_->GetBotTarget(*this, bot), float(TickSeconds()))
                : BotPilot::Halt(car);
        if (pedals.rescue)
            truck->MoveViaController(truck->GetTransform().Position() + Vec3::Up() * kLift, pedals.heading, false, true);
        truck->DriveAsBot(pedals.throttle, pedals.steering, pedals.brake);
    }
}

// Removes bots that no event needs any more, with their trucks: one in each tick, so that a full field doesn't disappear in
// one frame. Goes by what is there, since their host may have left before they were gone. Their records stay for the
// standings until the next event begins.
void FreeroamEvents::RemoveSpareBots() {
    const bool playsOn = Phase() >= FreeroamEventPhase::Joining && Phase() <= FreeroamEventPhase::Results;
    for (const Ref<NetworkEntity>& entity : NetworkEntity::entities) {
        const auto* const bot = dynamic_cast<NetworkBot*>(entity.Get());
        const NetworkTruck* const truck = bot ? bot->Truck() : nullptr;
        if (!bot || (truck && !truck->IsMine())) continue;  // a truck comes into the hands of a new host a little later
        bool plays = false;
        for (const EventParticipant one : netParticipants_) plays |= one.IsBot() && one.entity == bot->entityId;
        if (!plays || !playsOn) return Network()->Session().Despawn(*bot->Network());
    }
}

}  // namespace game
