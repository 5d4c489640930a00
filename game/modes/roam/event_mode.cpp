#include "game/modes/roam/event_mode.h"

#include <cmath>
#include <numbers>

#include <fmt/format.h>

#include "engine/core/random.h"
#include "game/framework/ui/labels.h"

using namespace engine;

namespace game {

using Mode = EventModeBase;

// ---- The start

Vec3 Mode::GetStartPosition(const Context& ctx, int joinIndex, int joinCount) const {
    constexpr float kApart = 5;
    const int n = std::max(joinCount, 1);
    Vec3 offset;
    if (ctx.Formation() == FreeroamFormation::Line) offset.x = (float(joinIndex) - float(n - 1) / 2) * kApart;
    else if (ctx.Formation() == FreeroamFormation::Grid) {
        const int columns = int(std::ceil(std::sqrt(float(n))));
        offset = {(float(joinIndex % columns) - float(columns - 1) / 2) * kApart, 0, float(joinIndex / columns) * kApart};
    } else return OnRing(ctx.StartAnchor(), StartRingRadius(ctx), joinIndex, joinCount);
    return Ground::SnapToOpenGround(ctx.StartAnchor() + offset, ctx.StartAnchor());
}

Quat Mode::GetStartRotation(const Context& ctx, int joinIndex, int joinCount) const {
    if (ctx.Formation() != FreeroamFormation::Circle) return {};
    return Towards(GetStartPosition(ctx, joinIndex, joinCount), ctx.StartAnchor());
}

// Where a wall or a bank is in the way, another place on the ring is better than one nearer to the centre, since what players
// want to reach is often there.
Vec3 Mode::OnRing(Vec3 centre, float radius, int index, int count) {
    constexpr int kTries = 7;
    constexpr float kTurn = 12, kFarEnough = 0.7f;  // degrees; a share of the radius
    Vec3 best;
    float farthest = -1;
    for (int i = 0; i < kTries && farthest < kFarEnough * radius; i++) {
        const float turn = float(i % 2 ? i + 1 : -i) / 2 * kTurn;  // alternately to both sides
        const float angle = float(index) / float(std::max(count, 1)) * 2 * std::numbers::pi_v<float> + turn * kRadians;
        const Vec3 place = Ground::SnapToOpenGround(centre + Vec3{std::cos(angle), 0, std::sin(angle)} * radius, centre);
        if (const float away = DistXZ(place, centre); away > farthest) farthest = away, best = place;
    }
    return best;
}

Quat Mode::Towards(Vec3 from, Vec3 to) { return DistXZ(from, to) < 0.1f ? Quat() : Quat::Look(Flat(to - from)); }

// ---- Texts

std::string Mode::WatcherText(const Context&) const { return EventText("watcher", "You are not in this event"); }

std::string Mode::NavLabel(const Context& ctx, const Participant& self) const {
    const NetworkEventZone* const zone = Zone(ctx);
    const auto at = zone ? TruckPos(ctx, self) : std::nullopt;
    if (at && DistXZ(*at, zone->center) < zone->radius) return "";  // no label: the player is there already
    return zone ? EventText("nav_reach_zone", "Reach the zone") : EventText("nav_objective", "Head to the objective");
}

std::string Mode::BadgeOf(const Context& ctx, const Participant& p) const {
    return RoleOf(ctx, p) == EventRole::Leader ? EventText("badge_first", "1ST") : "";
}

std::string Mode::Clock(float seconds) {
    const int whole = std::isfinite(seconds) ? std::max(int(std::ceil(seconds)), 0) : 0;
    return whole < 60 ? std::to_string(whole) : fmt::format("{}:{:02}", whole / 60, whole % 60);
}

std::string Mode::Number(int number) { return number ? Grouped(number) : "0"; }

// ---- Who

std::optional<Vec3> Mode::TruckPos(const Context& ctx, const Participant& participant) {
    const auto truck = ctx.TruckOf(participant);
    return truck ? std::optional(truck->position) : std::nullopt;
}

// A combo lands once its truck has been slow for a while. Those who never slow down would otherwise leave with nothing, while a
// freestyle run pays them at its end.
int Mode::RunningCombo(const Context& ctx, const EventTruck& truck) {
    constexpr float kUpright = 0.5f, kFlies = 2.5f;  // metres
    const bool ends = ctx.PhaseSecondsRemaining() <= 0;
    const bool stands = ends && truck.Up().y > kUpright && Ground::Under(truck.position, 1, 1 + kFlies);
    return stands ? 0 : truck.tricks.currentMultiplier;
}

int Mode::LeaderSlot(const Context& ctx) {
    int leader = -1, best = std::numeric_limits<int>::min();
    for (const int slot : ctx.JoinedSlots())
        if (const int standing = ctx.TryGetParticipant(slot)->standing; standing > best) leader = slot, best = standing;
    return leader;
}

bool Mode::IsLeader(const Context& ctx, const Participant& p) {
    const auto leader = ctx.TryGetParticipant(LeaderSlot(ctx));
    return leader && leader->SameAs(p);
}

int Mode::RandomActiveSlot(const Context& ctx) {
    int chosen = -1, met = 0;
    for (const int slot : ctx.JoinedSlots())
        if (Random::Shared().Range(0, ++met) == 0) chosen = slot;
    return chosen;
}

int Mode::FlagHolderSlot(const Context& ctx, Flag flag) {
    for (const int slot : ctx.JoinedSlots())
        if (ctx.TryGetParticipant(slot)->Has(flag)) return slot;
    return -1;
}

int Mode::SlotOf(const Context& ctx, const Participant& participant) {
    for (int slot = 0; slot < Context::kParticipants; slot++)
        if (const auto one = ctx.TryGetParticipant(slot); one && one->SameAs(participant)) return slot;
    return -1;
}

int Mode::CountActive(const Context& ctx, bool includeEliminated) {
    int count = 0;
    for ([[maybe_unused]] const int slot : ctx.JoinedSlots(includeEliminated)) count++;
    return count;
}

std::optional<EventParticipant> Mode::Rival(const Context& ctx, const Participant* self) {
    std::optional<Participant> rival;
    for (const int slot : ctx.JoinedSlots(true)) {
        const Participant p = *ctx.TryGetParticipant(slot);
        if (!(self && self->SameAs(p)) && (!rival || p.standing > rival->standing)) rival = p;
    }
    return rival;
}

std::optional<Mode::Near> Mode::NearestTruck(const Context& ctx, Vec3 from,
                                             const std::function<bool(const Participant&)>& counts) {
    std::optional<Near> nearest;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant participant = *ctx.TryGetParticipant(slot);
        if (counts && !counts(participant)) continue;
        const auto truck = ctx.TruckOf(participant);
        if (truck && (!nearest || Distance(from, truck->position) < Distance(from, nearest->truck.position)))
            nearest = {participant, *truck};
    }
    return nearest;
}

bool Mode::SomebodyWaits(const Context& ctx, Vec3 place, float radius) {
    constexpr float kSlow = 1;  // m/s
    for (const int slot : ctx.JoinedSlots())
        if (const auto truck = ctx.TruckOf(*ctx.TryGetParticipant(slot));
            truck && truck->Speed() < kSlow && DistXZ(truck->position, place) <= radius)
            return true;
    return false;
}

// ---- Things

NetworkEventZone* Mode::SetupZone(Context& ctx, Vec3 centre, float radius, Colour colour, float platformHeight, bool disc) {
    ctx.SetEventArea(centre, radius);
    NetworkObject* const object = ctx.SpawnObjective(FreeroamEventPrefabs::Zone(), centre);
    auto* const zone = object ? object->Get<NetworkEventZone>() : nullptr;
    if (zone) zone->Configure(centre, radius, platformHeight, colour, disc);
    return zone;
}

NetworkEventProp* Mode::SpawnProp(Context& ctx, Vec3 at, EventPropKind kind, EventRole role, float radius, bool solid) {
    NetworkObject* const object = ctx.SpawnObjective(FreeroamEventPrefabs::Prop(), at);
    auto* const prop = object ? object->Get<NetworkEventProp>() : nullptr;
    if (prop) prop->Configure(kind, role, radius, solid);
    return prop;
}

}  // namespace game
