#include "game/replay/director/commentary/on_camera.h"

#include <algorithm>

#include "game/replay/director/commentary/booth.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/director/cutting/dressing.h"
#include "game/replay/director/filming/framing_checks.h"
#include "game/replay/director/filming/shots.h"
#include "game/replay/director/filming/sight.h"

namespace game::directing {
namespace {

constexpr float kSightStep = 0.25f, kSightCone = 0.9f, kReframeMax = 10;
constexpr ReplayShot kReframeShots[] = {ReplayShot::Chase, ReplayShot::Orbit, ReplayShot::Drone};

bool InShot(const Direction& d, float t, int truck) {
    const ReplayCameraRegion* region = d.edit.RegionAt(t);
    if (!region || region->truck != truck) return false;
    if (region->shot == ReplayShot::Onboard) return true;
    const Framing framing = Directed(d.set, t, *region);
    const Vec3 focus = d.set.footage.Focus(truck, t);
    return Angle(framing.aim - framing.rig, focus - framing.rig) <= framing.fov / 2 * kSightCone &&
           !FirstInSight(framing.rig, focus);
}

bool OnCamera(const Direction& d, const Call& call) {
    for (const ReplayRepeat& repeat : d.edit.repeats)
        if (repeat.Plays() && repeat.InsertAt() > call.start && repeat.InsertAt() < call.end && repeat.truck != call.subject)
            return false;
    for (float t = call.start; t < call.end; t += kSightStep)
        if (!InShot(d, t, call.subject)) return false;
    return !call.at || InShot(d, *call.at, call.subject);
}

bool Reframe(Direction& d, std::span<const Call> calls, const Call& call) {
    float from = call.From(), to = call.To();
    // if less than a second of the first shot would be left, takes all of it
    if (const auto* first = d.edit.RegionAt(from); first && from - first->start < 1) from = first->start;
    if (const auto* last = d.edit.RegionAt(to); last && last->end - to < 1) to = last->end;
    const auto needsAnotherTruck = [&](const Call& other) {
        return other.kept && other.subject >= 0 && other.subject != call.subject && other.From() < to && other.To() > from;
    };
    if (to - from > kReframeMax || std::ranges::any_of(calls, needsAnotherTruck)) return false;
    for (const ReplayShot shot : kReframeShots)
        if (const auto region = NewShot(shot, from, to, call.subject);
            ShotScore(d.set, region, nullptr) > -engine::kInfinity) {
            CutIn(d.edit.cameraRegions, region);
            return OnCamera(d, call);
        }
    return false;
}

void KeepCommentaryOnCamera(Direction& d, std::span<Call> calls) {
    for (Call& call : calls) call.kept = call.subject < 0 || OnCamera(d, call) || Reframe(d, calls, call);
    for (Call& call : calls)
        // checked again, since a later change of shots may have covered it
        call.kept = call.kept && (call.subject < 0 || OnCamera(d, call));
}

}  // namespace

void AddCommentary(Direction& d) {
    std::vector<Call> calls = Commentate(d);
    KeepCommentaryOnCamera(d, calls);
    for (Call& call : calls) {
        if (!call.kept && call.sound) d.voices.heard.erase(std::string(ReplayCommentary::VoiceKey(call.sound->sound)));
        if (!call.kept) continue;
        if (call.sound) d.edit.sounds.push_back(*call.sound);
        for (const ReplayOverlay& caption : call.captions)
            d.edit.overlays.emplace_back(caption).truck = caption.start < call.end ? call.subject : -1;
    }
    if (d.edit.commentaryOn) HoldRepeatsForVoice(d.edit, LatestRepeat(d));
}

void CutIn(std::vector<ReplayCameraRegion>& shots, const ReplayCameraRegion& shot) {
    std::vector<ReplayCameraRegion> cut{shot};
    for (const ReplayCameraRegion& old : shots) {
        if (old.start < shot.start) cut.emplace_back(old).end = std::min(old.end, shot.start);
        if (old.end > shot.end) cut.emplace_back(old).start = std::max(old.start, shot.end);
    }
    std::ranges::sort(cut, {}, &ReplayCameraRegion::start);
    shots = std::move(cut);
}

void HoldRepeatsForVoice(ReplayEdit& edit, float latest) {
    constexpr float kRepeatCallWait = 3, kRepeatChain = 0.001f;
    const auto first = std::ranges::find_if(edit.repeats, &ReplayRepeat::automatic);
    if (first == edit.repeats.end()) return;
    const float due = first->InsertAt();
    float at = due;
    for (;;) {
        const auto spoken = std::ranges::find_if(edit.overlays, [&](const ReplayOverlay& o) {
            return o.templateName == "commentary" && o.start <= at && at < o.end;
        });
        if (spoken == edit.overlays.end() || spoken->end > std::min(due + kRepeatCallWait, latest)) break;
        at = spoken->end;
    }
    for (int i = 0; ReplayRepeat & repeat : edit.repeats)
        if (repeat.automatic) repeat.at = at + kRepeatChain * i++;
}

}  // namespace game::directing
