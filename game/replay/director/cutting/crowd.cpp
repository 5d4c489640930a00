#include "game/replay/director/cutting/crowd.h"

#include <algorithm>

#include "game/replay/director/chance.h"
#include "game/replay/director/commentary/tags.h"
#include "game/replay/director/cutting/graphics.h"
#include "game/replay/director/cutting/sounds.h"
#include "game/replay/director/easing.h"

using engine::Lerp;

namespace game::directing {
namespace {

constexpr float kCrowdIdle = 0.35f, kCrowdQuiet = 0.2f, kCrowdHush = 0.15f;
constexpr float kCrowdQuietAfter = 6, kCrowdQuietFade = 4, kCrowdAttack = 0.6f, kCrowdRelease = 2.5f;
constexpr float kCrowdSwellMin = 0.7f, kCrowdSwellGap = 5, kCrowdSwellVolume = 0.75f, kCrowdFinishLead = 2;
constexpr std::string_view kBalanceTricks[] = {"slap_wheelie", "bicycle", "stoppie", "moonwalk", "walk_it", "pogo"};

using Sounds = std::vector<std::string>;

const Sounds kCrowdSwells{"crowd_cheer_2", "crowd_cheer_4", "crowd_cheer_5",
                          "crowd_cheer_6", "crowd_cheer_7", "crowd_applause_cheers"};

struct CrowdReaction {
    float level;
    std::vector<Sounds> groups;  // one sound of each group is played, one group after the other
};

const CrowdReaction kAww{0.3f, {Sounds{"crowd_aww", "crowd_aww_3"}}};
const CrowdReaction kPolite{0.45f, {Sounds{"crowd_applause_soft"}}};
const CrowdReaction kSolid{0.75f, {Sounds{"crowd_cheer_applause", "crowd_applause"}}};
const CrowdReaction kHuge{1, {Sounds{"crowd_stadium", "crowd_stadium_2"}, Sounds{"crowd_applause_big"}}};

float CrowdMomentLevel(MomentKind kind, float weight) {
    switch (kind) {
        case MomentKind::Jump: return Lerp(0.55f, 0.95f, weight);
        case MomentKind::Battle: return Lerp(0.55f, 0.85f, weight);
        case MomentKind::Impact:
        case MomentKind::Collision: return Lerp(0.5f, 0.8f, weight);
        case MomentKind::Overtake: return Lerp(0.65f, 0.9f, weight);
        case MomentKind::Trick: return Lerp(0.6f, 0.95f, weight);
        case MomentKind::Wreck: return 0.85f;
        case MomentKind::NearMiss: return 0.55f;
        default: return 0.45f;
    }
}

CrowdCue CueFor(const Direction& d, const Moment& m) {
    if (m.kind == MomentKind::Trick && std::ranges::count(kBalanceTricks, m.trick))
        return {m.time, std::max(m.duration, 1.f), kCrowdHush};
    const float top = std::ranges::max(d.picked, {}, &Moment::score).score;
    float level = &m == d.climax ? 1 : CrowdMomentLevel(m.kind, top > 0 ? m.score / top : 0);
    if (!m.IsJump()) return {m.time, std::clamp(m.duration, 0.5f, 2.f), level};
    if (m.flips == 0) level = CrowdMomentLevel(m.kind, float(m.AirSize() - 1) / 2);
    const float apex = std::max(m.time, m.apexTime);
    return {apex, m.End() - apex + 0.5f, level};
}

const CrowdReaction& CrowdReactionFor(const Direction& d) {
    constexpr float kCrowdWreckedTail = 8, kCrowdGoodShare = 0.8f;
    const ReplayMeta& meta = d.Meta();
    const FinalScores scores(d.set);
    const auto endsWrecked = [&](const Moment& m) {
        return m.kind == MomentKind::Wreck && m.truck == d.set.focusTruck && m.time >= d.end - kCrowdWreckedTail;
    };
    if (meta.dnf) return kAww;
    if (scores.newLeader || meta.placement == 1) return kHuge;
    if (std::ranges::any_of(d.picked, endsWrecked)) return kAww;
    if (meta.placement >= 1) return meta.placement < std::min(meta.racers, 4) ? kSolid : kPolite;
    return scores.mine >= 1 && float(scores.mine) >= kCrowdGoodShare * float(scores.bestOther) ? kSolid : kPolite;
}

// Where cues overlap, a louder crowd wins over a quieter one.
float LevelAt(std::span<const CrowdCue> cues, float start, float t) {
    float lastActive = start;
    for (const CrowdCue& cue : cues)
        if (cue.time <= t) lastActive = std::max(lastActive, cue.time + cue.hold);
    const float base = Lerp(kCrowdIdle, kCrowdQuiet, SmoothStep((t - lastActive - kCrowdQuietAfter) / kCrowdQuietFade));
    float high = base, low = base;
    for (const CrowdCue& cue : cues) {
        const float level = Lerp(base, cue.level, Swell(t - cue.time, kCrowdAttack, cue.hold, kCrowdRelease));
        high = std::max(high, level), low = std::min(low, level);
    }
    return high > base ? high : low;
}

bool IsStraight(std::span<const ReplayCrowdKey> keys) {
    constexpr float kCrowdTolerance = 0.01f;
    const ReplayCrowdKey &a = keys.front(), &b = keys.back();
    return std::ranges::all_of(keys, [&](const ReplayCrowdKey& key) {
        return std::abs(key.level - Lerp(a.level, b.level, (key.time - a.time) / (b.time - a.time))) <= kCrowdTolerance;
    });
}

}  // namespace

std::vector<ReplayCrowdKey> CrowdEnvelope(std::span<const CrowdCue> cues, float start, float end) {
    constexpr float kCrowdStep = 0.25f;
    if (start >= end) return {};
    const auto rounded = [](float x) { return std::nearbyint(x * 1000) / 1000; };
    std::vector<ReplayCrowdKey> all;
    for (int i = 0; float(i) <= std::ceil((end - start) / kCrowdStep); i++) {
        const float t = std::min(start + kCrowdStep * i, end);
        all.push_back({rounded(t), rounded(LevelAt(cues, start, t))});
    }
    std::vector<ReplayCrowdKey> kept{all.front()};
    for (auto from = all.begin(), key = from + 1; key != all.end(); ++key)
        if (key + 1 == all.end() || !IsStraight({from, key + 2})) kept.push_back(*key), from = key;
    return kept;
}

void AddCrowd(Direction& d) {
    engine::Random random(StableHash("crowd/" + d.Meta().id));
    const auto sound = [&](std::string id, float time, float volume) {
        d.edit.crowdSounds.push_back({.time = time, .sound = std::move(id), .volume = volume, .automatic = true});
    };
    std::vector<CrowdCue> cues;
    SoundBag swells(kCrowdSwells);
    float lastSwell = -engine::kInfinity;
    for (const Moment& m : d.picked) {
        const CrowdCue cue = cues.emplace_back(CueFor(d, m));
        if (!m.IsHit() && cue.level >= kCrowdSwellMin && cue.time - lastSwell >= kCrowdSwellGap &&
            cue.time < d.end - kCrowdFinishLead)
            sound(swells.Draw(random), lastSwell = cue.time, kCrowdSwellVolume);
    }

    float verdict = d.end - kCrowdFinishLead;
    for (const ReplayOverlay& overlay : d.edit.overlays)
        if (overlay.automatic && IsEndGraphic(overlay)) verdict = std::min(verdict, overlay.start);
    verdict = std::max(verdict, d.start);
    const CrowdReaction& reaction = CrowdReactionFor(d);
    cues.push_back({verdict, d.end - verdict, reaction.level});
    for (int i = 0; const Sounds& group : reaction.groups)
        sound(group[random.Range(0, int(group.size()))], verdict + 0.5f * i, 1 - 0.1f * i), i++;
    d.edit.crowd = CrowdEnvelope(cues, d.start, d.end);
}

}  // namespace game::directing
