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
    if (!region || region->Truck != truck) return false;
    if (region->Shot == ReplayShot::Onboard) return true;
    const Framing framing = Directed(d.set, t, *region);
    const Vec3 focus = d.set.footage.Focus(truck, t);
    return Angle(framing.Aim - framing.Rig, focus - framing.Rig) <= framing.Fov / 2 * kSightCone &&
           !FirstInSight(framing.Rig, focus);
}

bool OnCamera(const Direction& d, const Call& call) {
    for (const ReplayRepeat& repeat : d.edit.Repeats)
        if (repeat.Plays() && repeat.InsertAt() > call.Start && repeat.InsertAt() < call.End && repeat.Truck != call.Subject)
            return false;
    for (float t = call.Start; t < call.End; t += kSightStep)
        if (!InShot(d, t, call.Subject)) return false;
    return !call.At || InShot(d, *call.At, call.Subject);
}

bool Reframe(Direction& d, std::span<const Call> calls, const Call& call) {
    float from = call.From(), to = call.To();
    if (const auto* first = d.edit.RegionAt(from); first && from - first->Start < 1) from = first->Start;  // no slivers
    if (const auto* last = d.edit.RegionAt(to); last && last->End - to < 1) to = last->End;
    const auto needsAnotherTruck = [&](const Call& other) {
        return other.Kept && other.Subject >= 0 && other.Subject != call.Subject && other.From() < to && other.To() > from;
    };
    if (to - from > kReframeMax || std::ranges::any_of(calls, needsAnotherTruck)) return false;
    for (const ReplayShot shot : kReframeShots)
        if (const auto region = NewShot(shot, from, to, call.Subject);
            ShotScore(d.set, region, nullptr) > -engine::kInfinity) {
            CutIn(d.edit.CameraRegions, region);
            return OnCamera(d, call);
        }
    return false;
}

void KeepCommentaryOnCamera(Direction& d, std::span<Call> calls) {
    for (Call& call : calls) call.Kept = call.Subject < 0 || OnCamera(d, call) || Reframe(d, calls, call);
    for (Call& call : calls)
        call.Kept = call.Kept && (call.Subject < 0 || OnCamera(d, call));  // a later cut may have covered it
}

}  // namespace

void AddCommentary(Direction& d) {
    std::vector<Call> calls = Commentate(d);
    KeepCommentaryOnCamera(d, calls);
    for (Call& call : calls) {
        if (!call.Kept && call.Sound) d.voices.heard.erase(std::string(ReplayCommentary::VoiceKey(call.Sound->Sound)));
        if (!call.Kept) continue;
        if (call.Sound) d.edit.Sounds.push_back(*call.Sound);
        for (const ReplayOverlay& caption : call.Captions)
            d.edit.Overlays.emplace_back(caption).Truck = caption.Start < call.End ? call.Subject : -1;
    }
    if (d.edit.CommentaryOn) HoldRepeatsForVoice(d.edit, LatestRepeat(d));
}

void CutIn(std::vector<ReplayCameraRegion>& shots, const ReplayCameraRegion& shot) {
    std::vector<ReplayCameraRegion> cut{shot};
    for (const ReplayCameraRegion& old : shots) {
        if (old.Start < shot.Start) cut.emplace_back(old).End = std::min(old.End, shot.Start);
        if (old.End > shot.End) cut.emplace_back(old).Start = std::max(old.Start, shot.End);
    }
    std::ranges::sort(cut, {}, &ReplayCameraRegion::Start);
    shots = std::move(cut);
}

void HoldRepeatsForVoice(ReplayEdit& edit, float latest) {
    constexpr float kRepeatCallWait = 3, kRepeatChain = 0.001f;
    const auto first = std::ranges::find_if(edit.Repeats, &ReplayRepeat::Auto);
    if (first == edit.Repeats.end()) return;
    const float due = first->InsertAt();
    float at = due;
    for (;;) {
        const auto spoken = std::ranges::find_if(edit.Overlays, [&](const ReplayOverlay& o) {
            return o.Template == "commentary" && o.Start <= at && at < o.End;
        });
        if (spoken == edit.Overlays.end() || spoken->End > std::min(due + kRepeatCallWait, latest)) break;
        at = spoken->End;
    }
    for (int i = 0; ReplayRepeat & repeat : edit.Repeats)
        if (repeat.Auto) repeat.At = at + kRepeatChain * i++;
}

}  // namespace game::directing
