#include "game/modes/roam/events/moving_zone.h"

#include <algorithm>

using namespace engine;

namespace game {

using Mode = EventModeBase;
using Context = IFreeroamEventContext;

void MovingZone::Place(Context& ctx, float radius) {
    NetworkObject* const object = ctx.SpawnObjective(FreeroamEventPrefabs::Zone(), ctx.StartAnchor());
    if (auto* const zone = object ? object->Get<NetworkEventZone>() : nullptr)
        zone->Configure(ctx.StartAnchor(), radius, 0, EventPalette::Of(EventRole::Objective), false);
}

void MovingZone::Begin(Context& ctx) const {
    if (const NetworkEventZone* const zone = Mode::Zone(ctx)) Plan(ctx, zone->center, kEvery);
}

void MovingZone::Plan(Context& ctx, Vec3 from, float seconds) const {
    constexpr int kTries = 7;
    Vec3 next;
    for (int i = 0; i < kTries; i++)
        if (next = ctx.PickRandomGroundPoint(ctx.EventRadius()); Mode::DistXZ(next, from) >= apart) break;
    ctx.SetModePoint(nextPoint, next);
    ctx.SetModeData(moveData, ctx.In(std::max(seconds, 0.f)));
}

float MovingZone::Tick(Context& ctx) const {
    const float elapsed = ctx.PhaseElapsedSeconds();
    const int segment = int(elapsed / kEvery);
    if (NetworkEventZone* const zone = Mode::Zone(ctx); zone && zone->segment != segment) {
        zone->Relocate(ctx.GetModePoint(nextPoint), segment);
        Plan(ctx, zone->center, float(segment + 1) * kEvery - elapsed);
    }
    KeepFromWaiting(ctx);
    return elapsed - float(segment) * kEvery;
}

// Right before players see where the zone goes next, it is planned again while somebody stands there already.
void MovingZone::KeepFromWaiting(Context& ctx) const {
    constexpr float kBefore = 0.5f;  // seconds
    const NetworkEventZone* const zone = Mode::Zone(ctx);
    const float left = SecondsToMove(ctx);
    if (zone && left > kPreview && left <= kPreview + kBefore &&
        Mode::SomebodyWaits(ctx, ctx.GetModePoint(nextPoint), zone->radius))
        Plan(ctx, zone->center, left);
}

bool MovingZone::WillMove(const Context& ctx) const {
    return ctx.IsActive() && SecondsToMove(ctx) > 0 && SecondsToMove(ctx) < ctx.PhaseSecondsRemaining();
}
std::optional<Vec3> MovingZone::Preview(const Context& ctx) const {
    return WillMove(ctx) && SecondsToMove(ctx) <= kPreview ? std::optional(ctx.GetModePoint(nextPoint)) : std::nullopt;
}

Vec3 MovingZone::ForBots(Context& ctx, float leaveEarly) const {
    const auto next = Preview(ctx);
    if (next && SecondsToMove(ctx) < leaveEarly) return *next;
    const NetworkEventZone* const zone = Mode::Zone(ctx);
    return zone ? zone->center : ctx.EventCenter();
}

// ---- What players see

MovingZoneVisuals::MovingZoneVisuals(EventWorldKit& kit, float radius)
    : kit_(kit),
      radius_(radius),
      ring_(kit.Ring({}, radius, EventRole::Objective)),
      beam_(kit.Beam({}, EventRole::Objective, 30)) {
    ring_.SetAlpha(0.45f);
    ring_.SetPulsing(true);
}

void MovingZoneVisuals::Tick(const NetworkEventZone* zone, std::optional<Vec3> next) {
    if (!zone) next.reset();
    ring_.SetVisible(next.has_value());
    beam_.SetVisible(next.has_value());
    if (next) ring_.Set(*next, radius_), beam_.SetPosition(*next);
    if (!zone) return;
    if (const int last = std::exchange(segment_, zone->segment); last >= 0 && last != segment_)
        kit_.Pulse(zone->center, zone->radius * 1.4f, EventRole::Objective, 0.8f);
}

}  // namespace game
