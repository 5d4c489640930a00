// Who takes part in an event: humans, players who have lost the connection, and bots.
#include <algorithm>
#include <ranges>

#include "engine/core/log.h"
#include "engine/core/random.h"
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
#include "game/shell/generator.h"

using namespace engine;

namespace game {

static constexpr double kAwayGrace = 60;    // seconds
static constexpr int kAuthorityWait = 180;  // ticks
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
    if (Network() && Phase() == FreeroamEventPhase::Joining) rpcRequestJoinEvent_();
}
void FreeroamEvents::LeaveActiveEvent() {
    if (Network() && LocalIsParticipant()) rpcRequestLeaveEvent_();
}
void FreeroamEvents::RequestJoin(Sender sender) {
    if (Phase() == FreeroamEventPhase::Joining) AddHuman(sender.player);
}
void FreeroamEvents::RequestLeave(Sender sender) { RemoveParticipant(SlotOfPlayer(sender.player)); }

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

void FreeroamEvents::RemoveParticipant(int slot) {
    const auto one = TryGetParticipant(slot);
    if (!one) return;
    if (const NetworkEntity* const bot = one->IsBot() ? NetworkEntity::GetEntity(one->entity) : nullptr)
        QueueDespawn(bot->Network());
    netParticipants_.Set(slot, {});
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

void FreeroamEvents::BeginBotFill() {
    botFillBegun_ = true;
    const int joined = JoinedCount();
    int already = 0;  // bots that a former host has left behind
    for (const EventParticipant one : netParticipants_) already += one.IsBot();
    botPlaceIndex_ = joined;
    pendingBots_ = std::clamp(std::min(kParticipants - joined, netBotFill_ - already), 0, kMaxBots);
    botPlaceCount_ = joined + pendingBots_;
}

static constexpr const char* kBotNames[] = {"Dusty Rhoades", "Mud Marlene",  "Big Earl",    "Clutch Cassidy",
                                            "Nitro Nan",     "Axle Greaser", "Rusty Bolt",  "Diesel Dot",
                                            "Turbo Ted",     "Gravel Greta", "Hank Hubcap", "Jumpin' June"};

void FreeroamEvents::SpawnNextBot() {
    pendingBots_--;
    const int place = botPlaceIndex_++;
    if (!FusionUtility::instance) return;
    NetworkBot& bot = FusionUtility::instance->SpawnNetworkBot();
    int free = 0;
    while (free < kParticipants && !netParticipants_[free].IsEmpty()) free++;
    if (free == kParticipants) return QueueDespawn(bot.Network());  // a player has taken the last free place meanwhile
    bot.username = kBotNames[(std::size_t(netPhaseStartTick_) + std::size_t(place)) % std::size(kBotNames)];
    const auto [start, heading] =
        mode_ ? StartPlaceOf(*mode_, *this, place, botPlaceCount_) : StartPlace{EventCenter(), Quat()};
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

// Removes the bots' trucks. Their records stay for the standings until the next event begins.
void FreeroamEvents::DespawnBots() {
    pendingBots_ = 0, botFillBegun_ = false;
    Generator::Trucks::ReleaseUnusedTruckAssets();  // frees memory, since each event has other trucks, of 10 MB each
    for (const EventParticipant one : netParticipants_)
        if (const NetworkEntity* const bot = one.IsBot() ? NetworkEntity::GetEntity(one.entity) : nullptr) {
            if (const NetworkTruck* const truck = bot->Truck(); truck && !truck->IsMine()) QueueDespawn(truck->Network());
            QueueDespawn(bot->Network());
        }
}

// ---- Objects that are removed once this peer has authority over them

void FreeroamEvents::QueueDespawn(NetworkObject* object) {
    if (!object || std::ranges::count(leaving_, object, &Ref<NetworkObject>::Get)) return;
    if (!object->IsMine()) object->RequestAuthority();
    leaving_.emplace_back(object);
}

// Removes one object in each tick, so that a full field doesn't disappear in one frame.
void FreeroamEvents::DrainDespawnQueue() {
    if (leaving_.empty()) return;
    NetworkObject* const next = leaving_.front().Get();
    const bool there = next && next->Id();
    if (there && !next->IsMine() && leavingTicks_++ < kAuthorityWait) return;
    leavingTicks_ = 0;
    leaving_.erase(leaving_.begin());
    if (there && next->IsMine()) Network()->Session().Despawn(*next);
    else if (there) Log::Warning("[MP][Freeroam] Could not claim " + next->Name() + " for despawn");
}

void FreeroamEvents::ClaimEventObjects() {
    const auto claim = [](NetworkObject* object) {
        if (object && !object->IsMine()) object->RequestAuthority();
    };
    for (int i = 0; i < ObjectiveCount(); i++) claim(TryGetObjective(i));
    for (const EventParticipant one : netParticipants_)
        if (const NetworkEntity* const bot = one.IsBot() ? NetworkEntity::GetEntity(one.entity) : nullptr) {
            claim(bot->Network());
            if (const NetworkTruck* const truck = bot->Truck()) claim(truck->Network());
        }
}

}  // namespace game
