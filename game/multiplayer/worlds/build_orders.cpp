#include "game/multiplayer/worlds/build_orders.h"

#include <algorithm>
#include <utility>

#include "engine/core/time.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/session.h"
#include "engine/types/type.h"
#include "game/multiplayer/worlds/build_director.h"
#include "game/multiplayer/worlds/roster.h"

using namespace engine;

namespace game {

void BuildOrders::Begin(bool disabled, bool noneDuringEvents) {
    orders_ = {disabled, noneDuringEvents};
    if (IsMine()) Tell();
}

// The orders of a visitor who leads the session count for nobody, and end when somebody else leads.
void BuildOrders::OnUpdate() {
    const BuildDirector* const director = BuildDirector::instance.Get();
    if (!Network() || !director || director->CurrentStage() != BuildDirector::Stage::Ready) return;
    if (!std::exchange(led_, IsMine()) && IsMine()) Tell();
    if (director->HostMayBuild()) orders_ = {netBuildingDisabled, netNoBuildDuringEvents, netGlobalHaltUntilTick};
    if (!HaltsAll()) allBuiltAt_ = Time::Unscaled();
}

void BuildOrders::OnDespawned(bool) { eventActivityProvider = nullptr; }

void BuildOrders::Tell() {
    netBuildingDisabled = orders_.disabled, netNoBuildDuringEvents = orders_.noneDuringEvents;
    netGlobalHaltUntilTick = orders_.haltUntilTick;
}

bool BuildOrders::HaltsAll() const {
    return orders_.disabled || (orders_.noneDuringEvents && eventActivityProvider && eventActivityProvider()) ||
           Network()->Session().Tick() < orders_.haltUntilTick;
}

bool BuildOrders::IsHalted(const std::string& userId, double since) const {
    if (userId.empty() || BuildDirector::instance->IsOwner(userId)) return false;
    if (HaltsAll() && allBuiltAt_ <= since) return true;
    const auto own = halts_.find(userId);
    return own != halts_.end() && Network()->Session().Tick() < own->second.untilTick && own->second.since <= since;
}

bool BuildOrders::IsBuildHalted(const std::string& userId) const { return IsHalted(userId, Time::Unscaled()); }
bool BuildOrders::IsLongHalted(const std::string& userId) const {
    constexpr double kOnItsWay = 10;  // seconds: builders send it once they hear of the halt, and again after a while
    return IsHalted(userId, Time::Unscaled() - kOnItsWay);
}

int BuildOrders::TickIn(int minutes) const {
    constexpr int kLongest = 7 * 24 * 60;
    const NetworkSession& session = Network()->Session();
    return minutes < 1 ? 0 : session.Tick() + session.Ticks(60.0 * std::min(minutes, kLongest));
}

// ---- On the host: requests

void BuildOrders::IfModerator(Sender sender, std::function<void()> act) {
    AskWhetherModerator(sender.player, std::move(act)).Forget();
}

Task<> BuildOrders::AskWhetherModerator(PlayerRef player, std::function<void()> act) {
    const Ref<BuildOrders> self = this;
    if (!BuildDirector::instance) co_return;
    std::string role = BuildRosterReporter::LocalRole();
    if (player && player != Network()->Session().Local()) {
        const auto entry = co_await BuildRosterReporter::instance->VerifyAsync(player);
        role = entry ? entry->role : "";
    }
    if (self && Network() && IsMine() && (role == "owner" || role == "admin")) act();
}

void BuildOrders::OnSetBuildingEnabled(Sender sender, bool enabled) {
    IfModerator(sender, [this, enabled] { netBuildingDisabled = !enabled; });
}
void BuildOrders::OnNoBuildDuringEvents(Sender sender, bool block) {
    IfModerator(sender, [this, block] { netNoBuildDuringEvents = block; });
}
void BuildOrders::OnGlobalHalt(Sender sender, int minutes) {
    IfModerator(sender, [this, minutes] { netGlobalHaltUntilTick = TickIn(minutes); });
}
void BuildOrders::OnBuildHalt(Sender sender, std::string userId, int minutes) {
    IfModerator(sender, [this, userId, minutes] { rpcSetBuildHalt_(userId, TickIn(minutes)); });
}
void BuildOrders::OnKick(Sender sender, PlayerRef player) {
    IfModerator(sender, [this, player] { Network()->Session().Kick(player); });
}

// ---- On every peer: a player was halted

void BuildOrders::SetBuildHalt(Sender sender, std::string userId, int untilTick) {
    HearOfHalt(sender.player, std::move(userId), untilTick).Forget();
}

// A halt that is told here counts as soon as this player leads the session, so only players who may build everywhere can
// send one.
Task<> BuildOrders::HearOfHalt(PlayerRef from, std::string userId, int untilTick) {
    const Ref<BuildOrders> self = this;
    const bool isOwn = from == Network()->Session().Local();
    if (!isOwn && !co_await BuildRosterReporter::instance->MayBuildEverywhere(from)) co_return;
    if (!self || !Network() || userId.empty()) co_return;
    Halt& halt = halts_[userId];
    // If the player is halted already, only the end changes
    if (halt.untilTick <= Network()->Session().Tick()) halt.since = Time::Unscaled();
    halt.untilTick = untilTick;
}

void BuildOrders::Describe(Type<BuildOrders>& t) { t.Name("MultiplayerFusion.BuildOrders").Base<NetworkBehaviour>(); }

}  // namespace game
