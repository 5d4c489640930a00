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
    StableSort(byScore, std::greater(), &Moment::Score);
    for (const Moment& m : byScore) {
        const auto isClose = [&](const Moment& other) { return std::abs(other.Time - m.Time) < kRepeatSpacing; };
        if (m.RepeatWorthy() && chosen.size() < kMaxRepeats && std::ranges::none_of(chosen, isClose)) chosen.push_back(m);
    }
    std::ranges::sort(chosen, {}, &Moment::Time);
    return chosen;
}

// When the action is over.
float RoundEnd(const Direction& d) {
    if (const auto finish = d.Finish()) return *finish;
    const auto horn = d.ClockMarks().horn;
    return horn && *horn < d.end ? *horn : d.Before(d.end, 2.5f);
}

bool HasOwnRepeat(const ReplayEdit& edit) { return std::ranges::any_of(edit.Repeats, &ReplayRepeat::Auto); }

void AddEffect(Direction& d, Effect type, float from, float to, float intensity = 1) {
    from = std::max(from, d.start), to = std::min(to, d.end);
    if (to > from) d.edit.Effects.push_back({.Start = from, .End = to, .Type = type, .Intensity = intensity, .Auto = true});
}

// The climax if it is of this sort, else the first of the best.
const Moment* Best(const Direction& d, bool (Moment::*isOfSort)() const, float Moment::* measure) {
    if (d.climax && (d.climax->*isOfSort)()) return d.climax;
    const Moment* best = nullptr;
    for (const Moment& m : d.picked)
        if ((m.*isOfSort)() && (!best || m.*measure > best->*measure)) best = &m;
    return best;
}

void AddTransition(ReplayEdit& edit, ReplayTransitionType type, float time, float duration) {
    constexpr float kMinTransitionGap = 1;
    const auto isClose = [&](const ReplayTransition& other) { return std::abs(other.Time - time) < kMinTransitionGap; };
    if (std::ranges::none_of(edit.Transitions, isClose))
        edit.Transitions.push_back({.Time = time, .Type = type, .Duration = duration, .Auto = true});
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
        const float from = std::max(d.start, m.Time - kRepeatLead);
        if (endOf(m) - from < 2) continue;
        const bool twice = !d.set.racing && (m.Flips > 0 || m.Kind == MomentKind::Wreck || m.AirSize() == 3);
        for (int showing = 0; showing <= twice; showing++)
            d.edit.Repeats.push_back(
                {.From = from,
                 .To = endOf(m),
                 .At = at,
                 .Speed = kRepeatSpeed,
                 .SlowFrom = m.Time - kRepeatSlowLead,
                 .Shot = ReplayShot::Wide,
                 .Truck = m.Truck,
                 .In = HasOwnRepeat(d.edit) ? ReplayTransitionType::Cut : ReplayTransitionType::StingerLogo,
                 .Out = ReplayTransitionType::Cut,
                 .TransitionDuration = kStingerLength,
                 .Auto = true});
    }
}

void AddSlowMotion(Direction& d) {
    constexpr float kTopSlowSpeed = 0.2f, kSlowHoldScreen = 1.5f, kSlowRamp = 0.5f, kSlowBudget = 0.28f;
    if (!d.climax || !d.climax->RepeatWorthy() || HasOwnRepeat(d.edit)) return;
    const float centre = d.climax->IsJump() ? d.climax->ApexTime : d.climax->Time;
    const float half = kTopSlowSpeed * kSlowHoldScreen / 2 + kSlowRamp;
    const ReplaySpeedRegion slow{std::max(d.start, centre - half), std::min(d.end, centre + half), kTopSlowSpeed, kSlowRamp};
    d.edit.Speeds.push_back(slow);
    if (d.edit.SpeedTime(slow.Start, slow.End) > kSlowBudget * d.edit.PlaybackTime(d.start, d.end)) d.edit.Speeds.pop_back();
}

void AddEffects(Direction& d) {
    constexpr float kGlowIntensity = 0.35f, kSlowJumpHeight = 5, kFreezeLength = 0.8f;
    for (const Moment& m : d.picked)
        if (m.Kind == MomentKind::Speed)
            AddEffect(d, d.Roll(m.Time * 2.7f) < 0.6f ? Effect::SpeedLines : Effect::RadialBlur, m.Time - 0.6f,
                      m.Time + 0.8f, Length(d.set.footage.Velocity(m.Truck, m.Time)) / Footage::kMaxTruckSpeed);
    for (const ReplaySpeedRegion& region : d.edit.Speeds)
        if (region.Speed < 1) AddEffect(d, Effect::Letterbox, region.Start, region.End);

    const Moment *jump = Best(d, &Moment::IsJump, &Moment::Height), *hit = Best(d, &Moment::IsHit, &Moment::Score);
    if (jump && jump->Flips > 0) AddEffect(d, Effect::Glow, jump->Time, jump->End(), kGlowIntensity);
    if (hit && hit->Score >= kSlowImpactScore)
        AddEffect(d, hit->Kind == MomentKind::Wreck ? Effect::Shatter : Effect::ScreenCrack, hit->Time,
                  d.After(hit->Time, kFreezeLength));
    if (jump && (jump->Height >= kSlowJumpHeight || jump->Flips > 0))
        AddEffect(d, Effect::Freeze, jump->ApexTime, d.After(jump->ApexTime, kFreezeLength));
}

void HoldStartLine(Direction& d) {
    constexpr float kWait = 4.5f, kMinStartLineSpeed = 0.05f;
    const float launch = d.LaunchTime(), speed = (launch - d.start) / kWait;
    const auto overlaps = [&](const ReplaySpeedRegion& other) { return other.Start < launch && other.End > d.start; };
    if (speed < 1 && speed >= kMinStartLineSpeed && std::ranges::none_of(d.edit.Speeds, overlaps))
        d.edit.Speeds.push_back({.Start = d.start, .End = launch, .Speed = speed});
}

void AddTransitions(Direction& d) {

    AddTransition(d.edit, ReplayTransitionType::StingerLogo, d.start, kStingerLength);
    if (d.edit.PlaybackTime(d.start, d.end) > 2)
        AddTransition(d.edit, ReplayTransitionType::DipBlack, d.Before(d.end, kCloseDip / 2), kCloseDip);
}

}  // namespace game::directing
