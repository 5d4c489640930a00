#include "game/replay/director/director.h"

#include "game/replay/director/commentary/on_camera.h"
#include "game/replay/director/cutting/crowd.h"
#include "game/replay/director/cutting/dressing.h"
#include "game/replay/director/cutting/graphics.h"
#include "game/replay/director/cutting/refinement.h"
#include "game/replay/director/cutting/rounds.h"
#include "game/replay/director/cutting/shot_list.h"
#include "game/replay/director/cutting/sounds.h"
#include "game/replay/music/music_catalog.h"

namespace game::directing {
namespace {

void ClearDirected(ReplayEdit& edit) {
    edit.cameraRegions.clear(), edit.cameraKeys.clear(), edit.speeds.clear(), edit.crowd.clear();
    const auto clear = [](auto&... lists) { (std::erase_if(lists, [](const auto& item) { return item.automatic; }), ...); };
    clear(edit.transitions, edit.effects, edit.overlays, edit.sounds, edit.crowdSounds, edit.repeats);
    edit.teaser = {};
}

void TrimDeadEnds(Direction& d) {
    constexpr float kPreRoll = 4, kTailHold = 2, kMinTrimGain = 1, kMinAutoLength = 8;
    if (!Untrimmed(d.edit)) return;
    const float first = std::max(d.start, d.LaunchTime() - kPreRoll);
    float last = d.end;
    if (d.Meta().placement < 1 && !d.found.empty())
        last = std::min(d.end, std::max(d.start, std::ranges::max(d.found, {}, &Moment::End).End()) + kTailHold);
    if (last - first < kMinAutoLength) return;
    if (first - d.start >= kMinTrimGain) d.edit.trimStart = d.start = first;
    if (d.end - last >= kMinTrimGain) d.edit.trimEnd = d.end = last;
}

void ChooseMoments(Direction& d) {
    d.found = FindMoments(d.set.footage, d.set.focusTruck, d.start, d.end);
    TrimDeadEnds(d);
    std::erase_if(d.found, [&](const Moment& m) { return !d.Holds(m.time); });
    d.set.arena.PlaceRamps(d.set.footage, d.found);
    d.picked = PickMoments(d.found);
    d.climax = Climax(d.picked, MusicBars(d.edit, d.start, d.end));
}

// The order matters: each step measures in the playback time that those before it have made.
void DirectRun(Direction d) {
    ChooseMoments(d);
    LayShots(d);
    CutBeforeTrucksLeave(d.set, d.edit.cameraRegions);
    AddRepeats(d);
    AddSlowMotion(d);
    AddEffects(d);
    HoldStartLine(d);
    AddOverlays(d);
    AddTransitions(d);
    AddSounds(d);
    AddCommentary(d);
    MoveInsetsOffTheTruck(d);
    ShareBottomBand(d.edit);
    AddCrowd(d);
}

void DirectRounds(FilmSet& show, VoiceMemory& voices, ReplayEdit& edit, float start, float end) {
    const std::vector<ReplayRound>& rounds = show.footage.Recording().rounds;
    const bool untrimmed = Untrimmed(edit);
    std::vector<Station> ramps;
    for (int i = 0; i < std::ssize(rounds); i++) {
        const ReplayRound& round = rounds[i];
        const float from = std::max(start - round.offset, 0.f), to = std::min(end - round.offset, round.source->Duration());
        if (from >= to) continue;
        ReplayEdit part = RoundEdit(edit, round.offset);
        if (i > 0) part.trimEnd = to;
        FilmSet set = show.ForRound(*round.source);
        DirectRun({.set = set, .voices = voices, .edit = part, .start = from, .end = to, .laterRound = i > 0});
        ramps.insert(ramps.end(), set.arena.ramps.begin(), set.arena.ramps.end());
        if (untrimmed && i == 0 && part.trimStart > 0) edit.trimStart = part.trimStart + round.offset;
        Splice(edit, std::move(part), round, i == 0, i + 1 == std::ssize(rounds), show.footage.Meta().seriesName);
        if (i > 0) AddRoundBreak(edit, round, i, from + round.offset, start);
    }
    show.arena.ramps = std::move(ramps);
    ShareBottomBand(edit);
}

}  // namespace

void Direct(FilmSet& set, VoiceMemory& voices, ReplayEdit& edit, float start, float end) {
    const float duration = set.footage.Recording().Duration();
    start = std::clamp(start, 0.f, duration), end = std::clamp(end, start, duration);
    voices.usedLines.clear(), voices.heard.clear();
    ClearDirected(edit);
    edit.replaying.reset();
    if (!(start < end)) return;
    if (set.footage.Recording().rounds.empty())
        DirectRun({.set = set, .voices = voices, .edit = edit, .start = start, .end = end});
    else DirectRounds(set, voices, edit, start, end);
    // Last of all: music runs in playback time, which the held start line and the instant replays have moved.
    if (edit.beatSync)
        SnapCutsToBeats(edit.cameraRegions, ReplayMusicCatalog::BeatsInRecordingTime(edit, start, end),
                        MusicBars(edit, start, end));
}

float ShiftPlayback(const ReplayEdit& edit, float from, float seconds, float limit) {
    constexpr float kPlaybackStep = 0.02f;
    if (seconds == 0 || std::isnan(seconds)) return from;
    const float direction = std::copysign(1.f, seconds);
    double at = from, remaining = std::abs(seconds);
    while (direction * (limit - at) > 0) {
        const double step = std::min<double>(std::abs(limit - at), kPlaybackStep);
        const float speed = std::max(edit.SpeedAt(float(at + direction * step / 2)), 0.01f);
        if (remaining <= step / speed) return float(at + direction * remaining * speed);
        remaining -= step / speed, at += direction * step;
    }
    return float(at);
}

}  // namespace game::directing
