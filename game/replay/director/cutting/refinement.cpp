#include "game/replay/director/cutting/refinement.h"

#include <algorithm>
#include <ranges>

#include "game/replay/director/filming/framing_checks.h"
#include "game/replay/director/filming/placement.h"
#include "game/replay/director/filming/shots.h"
#include "game/replay/music/music_catalog.h"

namespace game::directing {
namespace {

using Region = ReplayCameraRegion;
using Shot = ReplayShot;

constexpr Shot kRecastShots[] = {Shot::Wide,  Shot::Tracking, Shot::LowLead, Shot::Drone,
                                 Shot::Cable, Shot::Orbit,    Shot::Chase};
constexpr float kBeatSnap = 0.35f, kBeatShotMin = 0.6f;

// Finds the shot that keeps the truck in the picture longest.
Region Recast(const FilmSet& set, const Region* previous, float start, float end, int truck) {
    Region best;
    float bestShare = -1;
    for (const Shot shot : kRecastShots) {
        const auto placement = BestPlacement(set, previous, {shot, start, end, truck});
        if (!placement && Anchored(shot)) continue;
        const Region candidate = placement ? placement->region : NewShot(shot, start, end, truck);
        if (const float share = FramedShare(set, candidate).share; share > bestShare) bestShare = share, best = candidate;
        if (bestShare >= 1) break;
    }
    return best;
}

bool Featured(Shot shot) {
    constexpr Shot kFeatured[] = {Shot::Air,   Shot::Landing, Shot::Impact, Shot::Aftermath,
                                  Shot::FlyBy, Shot::TwoShot, Shot::Rival};
    return std::ranges::count(kFeatured, shot);
}

std::optional<float> NearestBeat(const auto& times, const Region& before, const Region& after) {
    std::optional<float> nearest;
    float reach = kBeatSnap;
    for (const float time : times)
        if (std::abs(time - after.start) <= reach && time - before.start >= kBeatShotMin && after.end - time >= kBeatShotMin)
            reach = std::abs(time - after.start), nearest = time;
    return nearest;
}

}  // namespace

void CutBeforeTrucksLeave(const FilmSet& set, std::vector<Region>& shots) {
    std::vector<Region> done;
    const auto previous = [&] { return done.empty() ? nullptr : &done.back(); };
    for (Region shot : shots) {
        bool tried = false;  // whether the rest of this shot has been replaced before
        while (JudgedOnFraming(shot.shot)) {
            const Rehearsal seen = FramedShare(set, shot);
            if (!seen.leaves) break;
            if (*seen.leaves - shot.start >= 1) {
                done.emplace_back(shot).end = *seen.leaves;
                shot = Recast(set, previous(), *seen.leaves, shot.end, shot.truck), tried = false;
                continue;
            }
            if (std::exchange(tried, true)) break;
            if (const Region other = Recast(set, previous(), shot.start, shot.end, shot.truck);
                FramedShare(set, other).share > seen.share) {
                shot = other;
            } else if (seen.back && *seen.back - shot.start >= kBeatShotMin && shot.end - *seen.back >= 1) {
                done.push_back(Recast(set, previous(), shot.start, *seen.back, shot.truck));
                shot.start = *seen.back;
            }
        }
        done.push_back(shot);
    }
    shots = std::move(done);
}

std::vector<Bar> MusicBars(const ReplayEdit& edit, float start, float end) {
    std::vector<Bar> bars;
    for (const ReplayAudio& clip : edit.audio) {
        const ReplayMusicCatalog::Song* song = ReplayMusicCatalog::Analysis(clip);
        if (!song || song->barFeatures.empty()) continue;
        std::vector<float> starts;
        float peak = 0;
        for (int bar = 0; bar < song->Bars(); bar++)
            starts.push_back(song->BarStart(bar)), peak = std::max(peak, song->BarEnergy(bar));
        for (const auto [bar, time] : ReplayMusicCatalog::WhenHeard(edit, clip, *song, starts))
            if (time >= start && time <= end) bars.push_back({time, peak > 0 ? song->BarEnergy(bar) / peak : 0});
    }
    std::ranges::sort(bars, {}, &Bar::time);
    return bars;
}

void SnapCutsToBeats(std::span<Region> shots, std::span<const float> beats, std::span<const Bar> bars) {
    for (std::size_t i = 1; i < shots.size(); i++) {
        Region &before = shots[i - 1], &after = shots[i];
        if (std::abs(before.end - after.start) > 0.01f) continue;
        auto cut =
            Featured(after.shot) ? NearestBeat(bars | std::views::transform(&Bar::time), before, after) : std::nullopt;
        if (!cut) cut = NearestBeat(beats, before, after);
        if (cut) before.end = after.start = *cut;
    }
}

}  // namespace game::directing
