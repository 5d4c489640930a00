// From one event to the next: what the host decides, and what each peer does when it sees a new phase.
#include <algorithm>
#include <cmath>
#include <ranges>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/core/utf16.h"
#include "engine/net/session/session.h"
#include "engine/scene/transform.h"
#include "game/data/livery/livery_trucks.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/platform/krb_analytics.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/qa/tester_role.h"
#include "game/levels/objects/course/event_beacon.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/freeroam_events.h"
#include "game/modes/roam/start_places.h"
#include "game/modes/roam/stat_window_mode.h"
#include "game/multiplayer/chat/text_chat.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/online/worlds/event_leaderboard.h"
#include "game/run/unsent_scores.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

using Phase = FreeroamEventPhase;

static constexpr double kAnnounce = 3, kJoining = 15, kCountdown = 5, kResults = 8, kCooldown = 30, kIdle = 60,
                        kWithoutMode = 120;                 // seconds
static constexpr float kUsualRadius = 35, kNearPlace = 20;  // metres; kNearPlace: around the place that the host has chosen

// ---- Functions of the event's state

uint64_t EventParticipant::StableIdFor(std::string_view account) {
    if (account.empty()) return 0;
    uint64_t hash = 1469598103934665603;  // not the usual first value, but kept, since sessions store these ids
    for (const char16_t unit : ToUtf16(account)) hash = (hash ^ unit) * 1099511628211;
    return hash;
}

const EventFormat& EventFormat::At(int index) {
    using enum Mode;
    static constexpr EventFormat kAll[kCount] = {
        {Once, 0, "format_once", "ONE ROUND"},      {Timed, 2, "format_2min", "2 MINUTES"},
        {Timed, 5, "format_5min", "5 MINUTES"},     {Timed, 10, "format_10min", "10 MINUTES"},
        {Rounds, 3, "format_3rounds", "BEST OF 3"}, {Rounds, 5, "format_5rounds", "BEST OF 5"},
        {Endless, 0, "format_endless", "OPEN END"},
    };
    return kAll[std::clamp(index, 0, kCount - 1)];
}

double FreeroamEvents::ComputeActiveSeconds() const {
    constexpr double kShortest = 30;
    const EventFormat format = Format();
    if (format.mode == EventFormat::Mode::Timed) return std::max(kShortest, format.value * 60.0);
    return mode_ ? double(mode_->ActiveSeconds()) : kWithoutMode;
}

// Creates the rules for the kind of event that is on; each peer has its own.
void FreeroamEvents::EnsureMode() {
    if (std::exchange(modeType_, netEventType_) != netEventType_) mode_ = FreeroamEventCatalog::Create(modeType_);
}

EventModeBase* FreeroamEvents::CurrentMode() {
    if (!Network()) return nullptr;
    EnsureMode();
    return mode_.get();
}

bool FreeroamEvents::EventBeaconActive() const { return Phase() >= Phase::Announce && Phase() <= Phase::Active; }

// ---- Beginning one

bool FreeroamEvents::HasRivals() const { return Network()->Session().Players().size() > 1 || netBotFill_ > 0; }

// Refusals are told to the host only once in a while, since a beacon in the level asks again and again.
bool FreeroamEvents::MayBegin(Type type) {
    constexpr double kBetweenRefusals = 20;
    if (!IsMine() || Phase() != Phase::Idle || !FreeroamEventCatalog::IsImplemented(type)) return false;
    if (HasRivals() || !FreeroamEventCatalog::NeedsRival(type)) return true;
    if (Time::Unscaled() - std::exchange(refusedAt_, Time::Unscaled()) > kBetweenRefusals)
        SayNotice(Notice::NeedsRival, type, "", 0);
    return false;
}

void FreeroamEvents::HostPlaceEvent(Type type, Vec3 where) {
    if (!MayBegin(type)) return;
    const auto ground = Ground::Below(where, 1);
    netStrokeCount_ = 0;
    netStartAnchor_ = ground ? ground->point : where;
    BeginEvent(type);
}

void FreeroamEvents::HostPlaceDrawnEvent(Type type, std::span<const Vec3> route) {
    if (route.empty()) return HostLaunchEvent(type);
    if (route.size() == 1) return HostPlaceEvent(type, Ground::EventPlace(route[0], kUsualRadius, kNearPlace));
    if (!MayBegin(type)) return;
    const int count = int(route.size()), kept = std::min(count, kStrokePoints);
    for (int i = 0; i < kept; i++)
        netStrokePoints_.Set(i, route[std::size_t(RoundToInt(float(i * (count - 1)) / float(kept - 1)))]);
    netStrokeCount_ = kept;
    BeginEvent(type);
}

void FreeroamEvents::HostLaunchEvent(Type type) {
    constexpr float kReach = 80;
    const TruckRoot* const truck = NetworkTruck::LocalCarController();
    const Vec3 wanted = truck ? truck->GetTransform().Position() : PickRandomGroundPoint(kReach);
    HostPlaceEvent(type, Ground::EventPlace(wanted, kUsualRadius, kReach));
}

void FreeroamEvents::BeginEvent(Type type) {
    for (int slot = 0; slot < kParticipants; slot++) netParticipants_.Set(slot, {});
    netObjectiveIds_.Clear();
    netEventWinnerSlot_ = -1;
    netRoundIndex_ = 0, netRoundTarget_ = 1;
    for (int i = 0; i < kModeData; i++) netModeData_.Set(i, 0);
    for (int i = 0; i < kModePoints; i++) netModePoints_.Set(i, {});
    netEventType_ = type;
    EnsureMode();

    Vec3 centre = netStartAnchor_;
    float radius = kUsualRadius;
    if (const int points = StrokePointCount(); points > 1) {
        constexpr float kMargin = 4;
        centre = {};
        for (int i = 0; i < points; i++) centre += StrokePoint(i) / float(points);
        float furthest = 0;
        for (int i = 0; i < points; i++) furthest = std::max(furthest, EventModeBase::DistXZ(centre, StrokePoint(i)));
        radius = std::max(radius, furthest + kMargin);
        if (!mode_ || !mode_->ConsumesRouteAsPath()) centre = Ground::EventPlace(centre, radius, kNearPlace);
        netStartAnchor_ = mode_ && mode_->ConsumesRouteAsPath() ? StrokePoint(0) : centre;
    }
    SetEventArea(centre, radius);
    SetPhase(Phase::Announce, kAnnounce);
    rpcNotice_(Notice::Starting, type, "", 0);
}

void FreeroamEvents::HostSetBotFill(int count) {
    if (IsMine()) netBotFill_ = std::clamp(count, 0, kMaxBots);
}
void FreeroamEvents::HostCycleFormation() {
    if (IsMine()) netFormation_ = FreeroamFormation((int(netFormation_.Get()) + 1) % 3);
}
void FreeroamEvents::HostCycleDuration() {
    if (IsMine()) netDurationIndex_ = (netDurationIndex_ + 1) % EventFormat::kCount;
}
void FreeroamEvents::HostSetAutoRotation(bool on) {
    if (IsMine()) netAutoRotationEnabled_ = on;
}

void FreeroamEvents::HostSetPhaseSeconds(double seconds) {
    if (IsMine()) netPhaseEndTick_ = In(seconds);
}

// ---- The host's steps

void FreeroamEvents::SetPhase(FreeroamEventPhase phase, double seconds) {
    netEventPhase_ = phase;
    netPhaseStartTick_ = CurrentTick();
    netPhaseEndTick_ = In(seconds);
}

void FreeroamEvents::OnTick() {
    EnsureMode();
    if (!IsMine()) return void(wasHost_ = isSetUp_ = false);
    if (!std::exchange(wasHost_, true) && Phase() != Phase::Idle && mode_) mode_->OnAuthorityGained(*this);
    RemoveSpareBots();
    ReconcilePresence();
    const bool over = CurrentTick() >= netPhaseEndTick_;
    switch (Phase()) {
        case Phase::Idle: return VisitBeacon() || !over ? void() : StepIdle();
        case Phase::Announce: return over ? SetPhase(Phase::Joining, kJoining) : void();
        case Phase::Joining: return StepJoining();
        case Phase::Countdown:
            if (!over) return DriveBots();
            SetPhase(Phase::Active, ComputeActiveSeconds());
            if (mode_) mode_->OnActiveStart(*this);  // after SetPhase, since it may ask for the remaining time
            return;
        case Phase::Active: return StepActive();
        case Phase::Results:
            if (!over) return DriveBots();
            if (mode_) mode_->Cleanup(*this);
            return EndEventToCooldown();
        case Phase::Cooldown: return over ? SetPhase(Phase::Idle, kIdle) : void();
    }
}

// Events of a level's own beacons don't wait for the pause between other events.
bool FreeroamEvents::VisitBeacon() {
    for (const EventBeaconData* const beacon : EventBeaconData::active | std::views::transform(&Ref<EventBeaconData>::Get)) {
        const Vec3 place = beacon->GetTransform().Position();
        for (const NetworkPlayer* const player : NetworkEntity::Players()) {
            const NetworkTruck* const truck = player->Truck();
            if (!truck || player->isBuilding || EventModeBase::DistXZ(truck->GetTransform().Position(), place) > kJoinReach)
                continue;
            HostSetBotFill(beacon->bots);
            HostPlaceEvent(beacon->ModeType(), place);
            return true;
        }
    }
    return false;
}

// No event begins on a building site, or while the host is choosing something else.
void FreeroamEvents::StepIdle() {
    constexpr float kSite = 80;
    constexpr double kAfterChoosing = 10;  // seconds
    const auto all = FreeroamEventCatalog::Implemented();
    if (!netAutoRotationEnabled_ || !HasRivals() || !NetworkTruck::local || all.empty()) return;
    if (hostIsChoosing) return HostSetPhaseSeconds(kAfterChoosing);
    const Vec3 place = NetworkTruck::local->GetTransform().Position();
    const bool disturbs = std::ranges::any_of(NetworkEntity::Players(), [&](const NetworkPlayer* player) {
        const NetworkTruck* const truck = player->isBuilding ? player->Truck() : nullptr;
        return truck && EventModeBase::DistXZ(truck->GetTransform().Position(), place) < kSite;
    });
    if (!disturbs) HostLaunchEvent(all[std::size_t(Random::Shared().Range(0, int(all.size())))]);
}

void FreeroamEvents::StepJoining() {
    ProximityJoin();
    if (CurrentTick() < netPhaseEndTick_) return;
    if (!isSetUp_) {
        if (JoinedCount() == 0) {
            rpcNotice_(Notice::NobodyJoined, netEventType_, "", 0);
            return EndEventToCooldown();
        }
        if (mode_ && mode_->NeedsRival() && JoinedCount() + netBotFill_ < 2) {
            rpcNotice_(Notice::NeedsRival, netEventType_, "", 0);
            return EndEventToCooldown();
        }
        const EventFormat format = Format();
        const bool rounds = format.mode == EventFormat::Mode::Rounds && mode_ && !mode_->ManagesOwnRounds();
        netRoundIndex_ = 1, netRoundTarget_ = rounds ? std::max(format.value, 1) : 1;
        if (mode_) {
            if (ObjectiveCount() > 0) mode_->Cleanup(*this);  // a former host may have made objectives already
            mode_->Setup(*this);
        }
        isSetUp_ = true;
    }
    if (MissingBots() > 0) return SpawnBot();
    isSetUp_ = false;
    SetPhase(Phase::Countdown, kCountdown);
}

void FreeroamEvents::StepActive() {
    if (mode_) mode_->Tick(*this);
    DriveBots();
    const bool people = CountHumanParticipants() > 0 && JoinedCount() > 0;
    if (people && CurrentTick() < netPhaseEndTick_ && !(mode_ && mode_->IsComplete(*this))) return;
    if (people && netRoundIndex_ < netRoundTarget_) return BeginNextRound();
    Finish();
}

void FreeroamEvents::BeginNextRound() {
    if (const auto winner = TryGetParticipant(ComputeWinner())) {
        int winners = 0;
        for (const int slot : JoinedSlots()) {
            EventParticipant record = netParticipants_[slot];
            if (record.standing != winner->standing) continue;
            record.wins = uint8_t(std::min(record.wins + 1, 255));
            netParticipants_.Set(slot, record);
            winners++;
        }
        if (winners == 1) rpcNotice_(Notice::RoundWon, netEventType_, KnownNameOf(*winner), netRoundIndex_);
    }
    ++netRoundIndex_;
    mode_->Cleanup(*this);
    for (int slot = 0; slot < kParticipants; slot++) {
        const EventParticipant old = netParticipants_[slot];
        if (old.IsEmpty() || !old.Has(Flag::Joined)) continue;
        EventParticipant fresh{.player = old.player, .entity = old.entity, .wins = old.wins, .team = old.team};
        fresh.flags = old.flags & (Flag::Joined | Flag::Bot | Flag::Away);
        fresh.stableId = old.stableId, fresh.awayTick = old.awayTick;
        netParticipants_.Set(slot, fresh);
    }
    for (int i = 0; i < kModeData; i++) netModeData_.Set(i, 0);
    for (int i = 0; i < kModePoints; i++) netModePoints_.Set(i, {});
    mode_->Setup(*this);
    SetPhase(Phase::Countdown, kCountdown);
}

void FreeroamEvents::Finish() {
    const int winner = netRoundTarget_ > 1 ? ComputeWinnerByWins() : ComputeWinner();
    netEventWinnerSlot_ = winner;
    SetPhase(Phase::Results, kResults);
    const auto who = TryGetParticipant(winner);
    if (who && who->IsBot()) rpcWinnerFireworks_();  // human winners have a button for this
    rpcNotice_(who ? Notice::Won : Notice::Ended, netEventType_, who ? KnownNameOf(*who) : "", 0);
}

void FreeroamEvents::EndEventToCooldown() {
    Generator::Trucks::ReleaseUnusedTruckAssets();  // frees memory, since each event has other trucks, of 10 MB each
    netObjectiveIds_.Clear();
    SetPhase(Phase::Cooldown, kCooldown);
}

int FreeroamEvents::ComputeWinner() const { return FirstOf(JoinedSlots(), false); }
int FreeroamEvents::ComputeWinnerByWins() const { return FirstOf(JoinedSlots(true), true); }

// Compares by the rounds won, if these count, and then by the standing.
static std::pair<int, int> Worth(const EventParticipant& one, bool byWins) { return {byWins ? one.wins : 0, one.standing}; }

// The first of those who have the best result. Nobody, if they have no points, and have done no better than others.
int FreeroamEvents::FirstOf(const Slots& slots, bool byWins) const {
    int first = -1, level = 0;
    for (const int slot : slots) {
        const auto worth = Worth(netParticipants_[slot], byWins);
        const auto best = first < 0 ? worth : Worth(netParticipants_[first], byWins);
        if (first < 0 || worth > best) first = slot, level = 1;
        else level += worth == best;
    }
    if (first < 0) return first;
    const EventParticipant best = netParticipants_[first];
    const bool didNothing = best.score == 0 && (best.standing <= 0 || level > 1);
    return didNothing && !(byWins && best.wins > 0) ? -1 : first;
}

bool FreeroamEvents::IsLevel(const EventParticipant& one, const EventParticipant& other) const {
    const bool byWins = netRoundTarget_ > 1;
    const auto counts = [&](const EventParticipant& each) { return byWins || !each.Has(Flag::Eliminated); };
    return counts(one) == counts(other) && Worth(one, byWins) == Worth(other, byWins);
}

// ---- On every peer

// Hides the invitation for players who take part already, or for whom it is too late.
void FreeroamEvents::WithdrawInvitation() {
    const bool over = Phase() == Phase::Joining ? LocalIsParticipant() : Phase() >= Phase::Countdown;
    if (invitation_.empty() || !over) return;
    if (MultiplayerTextChat::current) MultiplayerTextChat::current->WithdrawSystemMessage(invitation_);
    invitation_.clear();
}

void FreeroamEvents::ReactToPhase() {
    WithdrawInvitation();
    const FreeroamEventPhase now = Phase(), before = std::exchange(lastSeenPhase_, now);
    if (now == before) return;
    if (joinsSoon_) JoinActiveEvent();
    EnsureMode();
    const std::string_view name = FreeroamEventCatalog::InvariantName(netEventType_);
    if (now == Phase::Active) KrbAnalytics::FreeroamEventStarted(name);
    if (before == Phase::Active) KrbAnalytics::FreeroamEventEnded(name);
    if (now == Phase::Countdown) TeleportToStart();
    if (now == Phase::Results) PostResult();
    if (now != Phase::Countdown && std::exchange(held_, false) && holdLocal) holdLocal(false);
    onPhaseChanged.Raise();
}

static void ShowThatItWorks(FreeroamEventType played) {
    std::vector<std::string> all;
    for (const FreeroamEventType type : FreeroamEventCatalog::Implemented())
        all.emplace_back(FreeroamEventCatalog::InvariantName(type));
    Snagwire::Goal("Every free roam event can be played to its end", "Every free roam event can be played to its end",
                   "Start an event on the map, and stay until somebody has won")
        .Item(std::string(FreeroamEventCatalog::InvariantName(played)), std::move(all))
        .IsTrue(true, "");
}

// Each peer reports only its own player to the backend.
void FreeroamEvents::PostResult() const {
    const std::string type(FreeroamEventCatalog::MemberName(netEventType_));
    const std::string livery = NetworkTruck::local ? Database::GetLiveryEventObjectId(NetworkTruck::local->truckOID) : "";
    const auto self = TryGetLocalParticipant();
    if (self && RoleState::IsTester()) ShowThatItWorks(netEventType_);
    if (self && mode_ && mode_->ContributesRecord()) {
        GameEntities::KeptScore record;
        record.mode = type, record.score = self->score, record.livery = livery;
        UnsentScores::Post(std::move(record)).Forget();
    }
    if (LocalIsWinner() && CountHumanParticipants() > 1) FreeroamEventLeaderboard::PostEventWinAsync(type, livery).Forget();
}

void FreeroamEvents::TeleportToStart() {
    constexpr float kLift = 1.5f;
    int index = 0, count = 0;
    for (int slot = 0; slot < kParticipants; slot++) {
        const EventParticipant one = netParticipants_[slot];
        if (one.IsEmpty() || !one.Has(Flag::Joined)) continue;
        if (slot == LocalSlot()) index = count;
        count++;
    }
    if (IsMine() && netRoundIndex_ > 1)  // in the first round, bots were made at their places already
        for (int place = 0, slot = 0; slot < kParticipants; slot++) {
            const EventParticipant one = netParticipants_[slot];
            if (one.IsEmpty() || !one.Has(Flag::Joined)) continue;
            if (one.IsBot() && mode_) {
                const auto [where, heading] = StartPlaceOf(*mode_, *this, place, count);
                MoveTruck(one, where + Vec3::Up() * kLift, heading);
            }
            place++;
        }
    NetworkTruck* const truck = NetworkTruck::local.Get();
    if (!LocalIsParticipant() || !mode_ || !truck) return;
    const auto [where, heading] = StartPlaceOf(*mode_, *this, index, count);
    truck->MoveViaController(where + Vec3::Up() * kLift, heading, false, false);
    if (auto* const stats = dynamic_cast<StatWindowMode*>(mode_.get()))
        stats->ResetLocalRunningMax(*truck->carController->trickController);
    held_ = true;
    if (holdLocal) holdLocal(true);
}

// Sent as a number, so that all players read the notice in their own language.
void FreeroamEvents::SayNotice(Notice notice, Type type, std::string name, int round) {
    if (!MultiplayerTextChat::current) return;
    const std::string event = FreeroamEventCatalog::DisplayName(type);
    const auto text = [&] {
        switch (notice) {
            case Notice::Starting: return EventText("chat_starting", "Event starting: {0} — open the map to JOIN!", event);
            case Notice::NeedsRival:
                return EventText("chat_needs_rival", "{0} needs a rival: add bots on the map, or invite a friend.", event);
            case Notice::NobodyJoined: return EventText("chat_nobody", "Nobody joined — event cancelled.");
            case Notice::RoundWon: return EventText("chat_round", "Round {0} to {1}!", round, name);
            case Notice::Won: return EventText("chat_won", "{0} wins {1}!", name, event);
            default: return EventText("chat_ended", "{0} ended.", event);
        }
    };
    const std::string said = text();
    if (notice == Notice::Starting) invitation_ = said;
    MultiplayerTextChat::current->DisplaySystemMessage(said);
}

}  // namespace game
