#include "game/replay/director/cutting/dressing.h"

#include <algorithm>

#include "game/framework/collections/stable_sort.h"

namespace game::directing {
namespace {

using Effect = ReplayEffectType;

constexpr float kStingerLength = 1.8f, kCloseDip = 0.6f;
constexpr float kRepeatLead = 1.5f, kRepeatTail = 1.2f, kRepeatSlowLead = 0.3f, kRepeatSpeed = 0.35f, kRepeatSpacing = 4;
constexpr std::size_t kMaxRepeats = 2;

std::vector<Moment> WorthRepeating(const Direction& d) {
    std::vector<Moment> chosen, byScore = d.picked;
    if (d.climax && (d.set.racing || d.climax->RepeatWorthy())) chosen.push_back(*d.climax);
    StableSort(byScore, std::greater(), &Moment::score);
    for (const Moment& m : byScore) {
        const auto isClose = [&](const Moment& other) { return std::abs(other.time - m.time) < kRepeatSpacing; };
        if (m.RepeatWorthy() && chosen.size() < kMaxRepeats && std::ranges::none_of(chosen, isClose)) chosen.push_back(m);
    }
    std::ranges::sort(chosen, {}, &Moment::time);
    return chosen;
}

// The end of the action in a run.
float RoundEnd(const Direction& d) {
    if (const auto finish = d.Finish()) return *finish;
    const auto horn = d.ClockMarks().horn;
    return horn && *horn < d.end ? *horn : d.Before(d.end, 2.5f);
}

bool HasOwnRepeat(const ReplayEdit& edit) { return std::ranges::any_of(edit.repeats, &ReplayRepeat::automatic); }

void AddEffect(Direction& d, Effect type, float from, float to, float intensity = 1) {
    from = std::max(from, d.start), to = std::min(to, d.end);
    if (to > from)
        d.edit.effects.push_back({.start = from, .end = to, .type = type, .intensity = intensity, .automatic = true});
}

// The climax if it is of this sort, else the best such moment, and of equal ones the first.
const Moment* Best(const Direction& d, bool (Moment::*isOfSort)() const, float Moment::* measure) {
    if (d.climax && (d.climax->*isOfSort)()) return d.climax;
    const Moment* best = nullptr;
    for (const Moment& m : d.picked)
        if ((m.*isOfSort)() && (!best || m.*measure > best->*measure)) best = &m;
    return best;
}

void AddTransition(ReplayEdit& edit, ReplayTransitionType type, float time, float duration) {
    constexpr float kMinTransitionGap = 1;
    const auto isClose = [&](const ReplayTransition& other) { return std::abs(other.time - time) < kMinTransitionGap; };
    if (std::ranges::none_of(edit.transitions, isClose))
        edit.transitions.push_back({.time = time, .type = type, .duration = duration, .automatic = true});
}

}  // namespace

float LatestRepeat(const Direction& d) { return d.Before(d.end, kCloseDip / 2 + 0.05f); }

void AddRepeats(Direction& d) {
    const std::vector<Moment> chosen = WorthRepeating(d);
    const auto endOf = [&](const Moment& m) { return std::min(d.end, m.End() + kRepeatTail); };
    float at = RoundEnd(d);
    for (const Moment& m : chosen) at = std::max(at, endOf(m));
    at = std::min(at, LatestRepeat(d));
    for (const Moment& m : chosen) {
        const float from = std::max(d.start, m.time - kRepeatLead);
        if (endOf(m) - from < 2) continue;
        const bool twice = !d.set.racing && (m.flips > 0 || m.kind == MomentKind::Wreck || m.AirSize() == 3);
        for (int showing = 0; showing <= twice; showing++)
            d.edit.repeats.push_back(
                {.from = from,
                 .to = endOf(m),
                 .at = at,
                 .speed = kRepeatSpeed,
                 .slowFrom = m.time - kRepeatSlowLead,
                 .shot = ReplayShot::Wide,
                 .truck = m.truck,
                 .in = HasOwnRepeat(d.edit) ? ReplayTransitionType::Cut : ReplayTransitionType::StingerLogo,
                 .out = ReplayTransitionType::Cut,
                 .transitionDuration = kStingerLength,
                 .automatic = true});
    }
}

void AddSlowMotion(Direction& d) {
    constexpr float kTopSlowSpeed = 0.2f, kSlowHoldScreen = 1.5f, kSlowRamp = 0.5f, kSlowBudget = 0.28f;
    if (!d.climax || !d.climax->RepeatWorthy() || HasOwnRepeat(d.edit)) return;
    const float centre = d.climax->IsJump() ? d.climax->apexTime : d.climax->time;
    const float half = kTopSlowSpeed * kSlowHoldScreen / 2 + kSlowRamp;
    const ReplaySpeedRegion slow{std::max(d.start, centre - half), std::min(d.end, centre + half), kTopSlowSpeed, kSlowRamp};
    d.edit.speeds.push_back(slow);
    if (d.edit.SpeedTime(slow.start, slow.end) > kSlowBudget * d.edit.PlaybackTime(d.start, d.end)) d.edit.speeds.pop_back();
}

void AddEffects(Direction& d) {
    constexpr float kGlowIntensity = 0.35f, kSlowJumpHeight = 5, kFreezeLength = 0.8f;
    for (const Moment& m : d.picked)
        if (m.kind == MomentKind::Speed)
            AddEffect(d, d.Roll(m.time * 2.7f) < 0.6f ? Effect::SpeedLines : Effect::RadialBlur, m.time - 0.6f,
                      m.time + 0.8f, Length(d.set.footage.Velocity(m.truck, m.time)) / Footage::kMaxTruckSpeed);
    for (const ReplaySpeedRegion& region : d.edit.speeds)
        if (region.speed < 1) AddEffect(d, Effect::Letterbox, region.start, region.end);

    const Moment *jump = Best(d, &Moment::IsJump, &Moment::height), *hit = Best(d, &Moment::IsHit, &Moment::score);
    if (jump && jump->flips > 0) AddEffect(d, Effect::Glow, jump->time, jump->End(), kGlowIntensity);
    if (hit && hit->score >= kSlowImpactScore)
        AddEffect(d, hit->kind == MomentKind::Wreck ? Effect::Shatter : Effect::ScreenCrack, hit->time,
                  d.After(hit->time, kFreezeLength));
    if (jump && (jump->height >= kSlowJumpHeight || jump->flips > 0))
        AddEffect(d, Effect::Freeze, jump->apexTime, d.After(jump->apexTime, kFreezeLength));
}

void HoldStartLine(Direction& d) {
    constexpr float kWait = 4.5f, kMinStartLineSpeed = 0.05f;
    const float launch = d.LaunchTime(), speed = (launch - d.start) / kWait;
    const auto overlaps = [&](const ReplaySpeedRegion& other) { return other.start < launch && other.end > d.start; };
    if (speed < 1 && speed >= kMinStartLineSpeed && std::ranges::none_of(d.edit.speeds, overlaps))
        d.edit.speeds.push_back({.start = d.start, .end = launch, .speed = speed});
}

void AddTransitions(Direction& d) {

    AddTransition(d.edit, ReplayTransitionType::StingerLogo, d.start, kStingerLength);
    if (d.edit.PlaybackTime(d.start, d.end) > 2)
        AddTransition(d.edit, ReplayTransitionType::DipBlack, d.Before(d.end, kCloseDip / 2), kCloseDip);
}

}  // namespace game::directing
