#include "game/replay/director/cutting/sounds.h"

#include <algorithm>
#include <map>

#include "game/framework/collections/stable_sort.h"
#include "game/replay/director/chance.h"
#include "game/replay/music/sfx_catalog.h"

namespace game::directing {
namespace {

constexpr float kSoundGap = 4, kFinishSoundLead = 1.5f;
constexpr float kSoundVolumeJitter = 1.5f, kSoundPitchJitter = 0.05f;  // decibels; share

struct Cue {
    float time;
    std::string_view tag;
    bool isAnchor;  // is heard however close the sound before it is
};

std::string_view SoundTag(const Moment& m) {
    switch (m.kind) {
        case MomentKind::Jump: return m.AirSize() >= 2 ? "bigair" : "";
        case MomentKind::Impact:
        case MomentKind::Collision: return "hit";
        case MomentKind::Wreck: return "wreck";
        case MomentKind::Overtake: return "overtake";
        case MomentKind::NearMiss: return "nearmiss";
        default: return "";
    }
}

std::vector<Cue> Cues(const Direction& d) {
    std::vector<Cue> cues;
    const auto add = [&](Cue cue) {
        const auto isCloseAnchor = [&](const Cue& other) {
            return other.isAnchor && std::abs(other.time - cue.time) < kSoundGap;
        };
        if (!cue.tag.empty() && cue.time >= d.start && cue.time < d.end - kFinishSoundLead &&
            std::ranges::none_of(cues, isCloseAnchor))
            cues.push_back(cue);
    };
    const auto [runStart, horn] = d.ClockMarks();
    if (runStart && *runStart > d.start) add({*runStart, "start", true});
    if (horn) add({*horn, "horn", true});
    for (const ReplaySpeedRegion& region : d.edit.speeds)
        if (region.speed < 1) add({region.start, "slowmo", true});
    for (const Moment& m : d.picked) add({std::max(m.time, m.apexTime), SoundTag(m), false});
    StableSort(cues, {}, &Cue::time);
    return cues;
}

std::vector<std::string> SoundsTagged(std::string_view tag) {
    std::vector<std::string> ids;
    for (const ReplaySfxCatalog::Sound& sound : ReplaySfxCatalog::Sounds())
        if (sound.HasTag(tag) && !sound.IsVoice()) ids.push_back(sound.id);
    return ids;
}

}  // namespace

std::string SoundBag::Draw(engine::Random& random, std::string_view ratherNot) {
    if (left_.empty()) {
        left_ = all_;
        for (int n = int(left_.size()); n >= 2; n--) std::swap(left_[n - 1], left_[random.Range(0, n)]);
    }
    if (left_.empty()) return {};
    if (left_.size() >= 2 && left_.back() == ratherNot) std::swap(left_.back(), left_.end()[-2]);
    std::string drawn = std::move(left_.back());
    left_.pop_back();
    return drawn;
}

void AddSounds(Direction& d) {
    engine::Random random(StableHash(d.Meta().id));
    std::map<std::string_view, SoundBag> bags;
    ReplaySound last{.time = -engine::kInfinity};
    const auto place = [&](float time, std::string_view tag) {
        std::string id = bags.try_emplace(tag, SoundsTagged(tag)).first->second.Draw(random, last.sound);
        if (id.empty()) return;
        const float decibels = float(random.Share() - 1) * 2 * kSoundVolumeJitter;
        const float pitch = 1 + float(2 * random.Share() - 1) * kSoundPitchJitter;
        last = {.time = time,
                .sound = std::move(id),
                .volume = std::pow(10.f, decibels / 20),
                .pitch = pitch,
                .automatic = true};
        d.edit.sounds.push_back(last);
    };
    for (const Cue& cue : Cues(d))
        if (cue.isAnchor || cue.time - last.time >= kSoundGap) place(cue.time, cue.tag);
    if (const float finish = d.end - kFinishSoundLead; finish - last.time >= 2 && finish > d.start) place(finish, "finish");
}

}  // namespace game::directing
