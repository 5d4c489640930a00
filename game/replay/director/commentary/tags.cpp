#include "game/replay/director/commentary/tags.h"

#include <algorithm>

#include "game/framework/localization/language.h"
#include "game/framework/util/vectors.h"
#include "game/framework/util/words.h"

namespace game::directing {
namespace {

constexpr std::string_view kSingleFlips[] = {"back_flip", "reverse_back_flip", "front_flip"};
constexpr std::string_view kMultiFlips[] = {"double_back_flip",    "triple_back_flip",  "quad_back_flip",
                                            "double_forward_flip", "triple_front_flip", "quad_front_flip"};
constexpr std::string_view kWheelies[] = {"sky_wheelie", "slap_wheelie", "wheelie_jump", "pogo", "walk_it", "bicycle"};
constexpr std::string_view kNoseTricks[] = {"stoppie", "moonwalk", "forward_popper", "reverse_popper"};
constexpr std::string_view kSpins[] = {"cyclone", "drift", "donut"};

constexpr float kTiltStep = 0.1f;

float Tilt(const Pose& pose) { return Angle(pose.rotation * kUp, kUp); }

enum class Save { None, TwoWheel, Brink, Miracle };

// How far a truck leaned over just after landing, if it came back onto its wheels.
Save WatchLanding(const Footage& footage, const Moment& jump) {
    constexpr float kSaveWindow = 1.2f, kUprightTilt = 25, kMiracleTilt = 80, kBrinkTilt = 50, kTwoWheelRoll = 20,
                    kTwoWheelTime = 0.3f;
    float worst = 0, last = 180, onTwoWheels = 0;
    for (float t = jump.End(); t <= jump.End() + kSaveWindow; t += kTiltStep)
        if (const auto pose = footage.TruckPose(t, jump.truck)) {
            worst = std::max(worst, last = Tilt(*pose));
            const bool rolled = std::abs((pose->rotation * Vec3::Right()).y) >= std::sin(kTwoWheelRoll * engine::kRadians);
            if (rolled && footage.WheelsDown(jump.truck, t) == 2) onTwoWheels += kTiltStep;
        }
    if (last > kUprightTilt) return Save::None;
    return worst >= kMiracleTilt          ? Save::Miracle
           : worst >= kBrinkTilt          ? Save::Brink
           : onTwoWheels >= kTwoWheelTime ? Save::TwoWheel
                                          : Save::None;
}

constexpr float kWallSample = 0.3f;

bool WentOver(const Footage& footage, const Moment& m) {
    constexpr float kCrashWindow = 2.5f, kRolloverTilt = 100;
    for (float t = m.time - kWallSample; t <= m.time + kCrashWindow; t += kTiltStep)
        if (const auto pose = footage.TruckPose(t, m.truck); pose && Tilt(*pose) >= kRolloverTilt) return true;
    return false;
}

bool HitAWall(const Footage& footage, const Moment& m) {
    constexpr float kWallSpeed = 8, kWallStop = 0.4f;
    const auto speedAt = [&](float t) { return Length(RemoveY(footage.Velocity(m.truck, t))); };
    const float before = speedAt(m.time - kWallSample);
    return before >= kWallSpeed && speedAt(m.time + kWallSample) <= kWallStop * before;
}

Tagged StuntTags(const Footage& footage, const Moment& m) {
    const auto isOneOf = [&](const auto& tricks) { return std::ranges::count(tricks, m.trick) > 0; };
    const Save save = m.IsJump() ? WatchLanding(footage, m) : Save::None;
    const int air = m.IsJump() ? m.AirSize() : 0, flips = engine::TruncateToInt((std::abs(m.pitched) + 30) / 360);
    if (save == Save::Miracle || m.trick == "perfect_save") return {{"big:miracle_save", "big:save"}, true};
    if (flips >= 2 || isOneOf(kMultiFlips)) return {{"big:multi_flip", "big:flip", "big:air"}, true};
    if (flips == 1 || isOneOf(kSingleFlips))
        return {save == Save::Brink ? Tags{"big:flip", "big:save", "big:air"} : Tags{"big:flip", "big:air"}, true};
    if (m.flips >= 1 || m.trick == "corkscrew" || m.trick == "transfer")
        return {{"big:corkscrew", "big:flip", "big:air"}, true};

    const bool big = air == 3 || save == Save::Brink;
    if (isOneOf(kWheelies)) return {{"big:wheelie"}, big};
    if (isOneOf(kNoseTricks)) return {Tags{"big:nose_trick", "big:wheelie"}, big};
    if (isOneOf(kSpins)) return {{"big:cyclone"}, big};
    if (save != Save::None || m.trick == "save" || m.trick == "last_resort") return {{"big:save"}, big};
    return {air >= 2 ? Tags{"big:air"} : Tags{}, big};
}

}  // namespace

Tagged HighlightTags(const Footage& footage, const Moment& m) {
    const bool hard = m.score >= kSlowImpactScore;
    switch (m.kind) {
        case MomentKind::Jump:
        case MomentKind::Trick: return StuntTags(footage, m);
        case MomentKind::Wreck: return {{"big:rollover"}, true};
        case MomentKind::Impact:
            if (WentOver(footage, m)) return {{"big:rollover"}, true};
            return {{HitAWall(footage, m) ? "big:wall_hit" : "big:crush"}, hard};
        case MomentKind::Collision:
        case MomentKind::Battle:
            if (WentOver(footage, m)) return {Tags{"big:rollover", "big:hit"}, true};
            return {{"big:hit"}, hard};
        default: return {};
    }
}

Tags OutroTags(const ReplayMeta& meta) {
    if (meta.dnf) return Tags{"outro:dnf", "outro:lose"};
    if (meta.placement != 1) return {meta.placement < 1 ? "outro:score" : "outro:lose"};
    const std::string& round = meta.roundName.empty() ? meta.seriesName : meta.roundName;
    return round == Language::GetTranslation(LanguageKey("FINAL")) ? Tags{"outro:champion", "outro:win"} : Tags{"outro:win"};
}

std::string_view ScriptMode(const ReplayMeta& meta) {
    return InCapitals(meta.gameMode).contains("DRAG") ? "drag" : meta.racers > 1 ? "race" : "freestyle";
}

FinalScores::FinalScores(const FilmSet& set) {
    const ReplayRecording& recording = set.footage.Recording();
    mine = std::max(recording.meta.score, recording.ScoreAt(set.focusTruck, recording.Duration()));
    for (int truck = 0; truck < set.footage.TruckCount(); truck++)
        if (truck != set.focusTruck) bestOther = std::max(bestOther, recording.ScoreAt(truck, recording.Duration()));

    const std::vector<ReplayStanding>& table = recording.meta.standings;
    const auto me = std::ranges::find_if(table, &ReplayStanding::isPlayer);
    const auto isNotBehind = [&](const ReplayStanding& row) { return row.points >= me->points; };
    const bool topsTheTable = me != table.end() && table.size() >= 2 && std::ranges::count_if(table, isNotBehind) == 1;
    newLeader = mine > 0 && (bestOther >= 1 ? mine > bestOther : topsTheTable);
}

}  // namespace game::directing
