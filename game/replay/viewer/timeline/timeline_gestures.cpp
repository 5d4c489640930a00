#include "game/replay/viewer/timeline/timeline_gestures.h"

#include <ranges>

#include "engine/core/time.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

// Units of the panel.
constexpr float DragSlop = 8, GrabSlop = 18, SeamGrab = 22, SnapPx = 10, WheelScrub = 40;
constexpr float WheelZoomStep = 0.08f;
constexpr float FlingDecay = 5, MinFling = 0.4f, FlingWindow = 0.08f;

float Playable(float time) { return std::clamp(time, Desk::Playback().start, Desk::Playback().end); }

}  // namespace

TimelineGestures::TimelineGestures(Desk& desk, Lanes& lanes, TimelineView& view, Sheet& sheet)
    : desk_(desk), lanes_(lanes), view_(view), sheet_(sheet), timeline_(desk.Get("timeline")) {
    desk.On<doc::PointerDown>(timeline_, [this](doc::PointerDown& e) { OnTrackDown(e); });
    desk.On<doc::PointerMove>(timeline_, [this](doc::PointerMove& e) { OnTrackMove(e); });
    desk.On<doc::PointerUp>(timeline_, [this](doc::PointerUp& e) { ReleaseTrackPointer(e.pointer, true); });
    desk.On<doc::CaptureLost>(timeline_, [this](doc::CaptureLost& e) { ReleaseTrackPointer(e.pointer, false); });
    desk.On<doc::Wheel>(timeline_, [this](doc::Wheel& e) { OnTrackWheel(e); });
}

void TimelineGestures::ResetTimelineInput() {
    for (const auto& [pointer, at] : trackPointers_.TakeAll()) timeline_.Release(pointer);
    gesture_ = {};
    fling_ = 0;
    view_.frozen = false;
    desk_.dragBefore.reset();
    desk_.EndScrub();
}

bool TimelineGestures::DragsItem() const {
    return gesture_.pick.drag >= LaneDrag::Move && gesture_.pick.drag <= LaneDrag::End;
}

// ---- Pointers

void TimelineGestures::OnTrackDown(doc::PointerDown& press) {
    if (view_.pps <= 0) return;
    timeline_.Capture(press.pointer);
    press.Stop();
    trackPointers_.Add(press.pointer, press.at);
    if (std::exchange(fling_, 0) != 0) desk_.EndScrub();

    if (trackPointers_.Count() > 1) {
        if (DragsItem() && gesture_.moved) return;
        EndTrackDrag(false);
        gesture_ = {.pick = {LaneDrag::Zoom}, .zoomSpread = Length(trackPointers_.Across()), .zoomPps = view_.pps};
        return;
    }
    gesture_ = {.pick = PickLaneItem(press.at),
                .down = press.at,
                .downViewTime = view_.ViewTime(),
                .downScroll = view_.laneScroll,
                .restoreTime = Desk::Playhead(),
                .lastView = view_.ViewTime(),
                .lastMove = Time::Unscaled()};
    if (!DragsItem()) return;
    if (gesture_.pick.item != desk_.selected) return void(gesture_.pick.drag = LaneDrag::Scrub);
    sheet_.CommitSheetEdit();
    desk_.dragBefore = Desk::Edit();
    view_.frozen = true;
}

void TimelineGestures::OnTrackMove(const doc::PointerMove& move) {
    Vec2* const known = trackPointers_.Find(move.pointer);
    if (!known) return;
    *known = move.at;
    const LaneDrag& drag = gesture_.pick.drag;
    if (drag == LaneDrag::Zoom && gesture_.zoomSpread > 1)
        view_.pps = std::max(0.01f, gesture_.zoomPps * Length(trackPointers_.Across()) / gesture_.zoomSpread);
    if (drag == LaneDrag::None || drag == LaneDrag::Zoom) return;

    const Vec2 delta = move.at - gesture_.down;
    if (!gesture_.moved && Length(delta) < DragSlop) return;
    if (!gesture_.moved) BeginMotion(delta);
    if (drag == LaneDrag::Scrub) Scrub(delta.x);
    else if (drag == LaneDrag::Pan) view_.laneScroll = gesture_.downScroll - delta.y;
    else DragSelected(move.at.x);
}

void TimelineGestures::BeginMotion(Vec2 delta) {
    gesture_.moved = true;
    LaneDrag& drag = gesture_.pick.drag;
    if (drag == LaneDrag::Cut) drag = LaneDrag::Scrub;
    if (drag == LaneDrag::Scrub && view_.HiddenHeight() > 1 && std::abs(delta.y) > std::abs(delta.x)) drag = LaneDrag::Pan;
    else desk_.BeginScrub();
}

void TimelineGestures::Scrub(float deltaX) {
    const float view = Playable(gesture_.downViewTime - deltaX / view_.pps);
    if (const auto elapsed = float(Time::Unscaled() - gesture_.lastMove); elapsed > 0.001f) {
        gesture_.velocity += ((view - gesture_.lastView) / elapsed - gesture_.velocity) / 2;
        gesture_.lastMove = Time::Unscaled();
        gesture_.lastView = view;
    }
    desk_.scrubTarget = view;
}

void TimelineGestures::DragSelected(float x) {
    if (!desk_.dragBefore) return;  // an undo has ended the drag
    const LaneDrag drag = gesture_.pick.drag;
    const Grip grip = drag == LaneDrag::Start ? Grip::Start : drag == LaneDrag::End ? Grip::End : Grip::Whole;
    desk_.scrubTarget = DragItem(Desk::Edit(), desk_.selected, grip, view_.TimeAtX(x) - gesture_.pick.grab, Desk::Duration(),
                                 [this](float time) { return SnapTime(time); });
    desk_.lanesDirty = true;
}

float TimelineGestures::SnapTime(float time) const {
    const float reach = SnapPx / view_.pps, toPlayhead = std::abs(view_.ViewTime() - time);
    return lanes_.SnapTime(time, desk_.selected, toPlayhead < reach ? view_.ViewTime() : time, std::min(reach, toPlayhead));
}

void TimelineGestures::ReleaseTrackPointer(int pointer, bool released) {
    if (!trackPointers_.Remove(pointer)) return;
    timeline_.Release(pointer);
    const Gesture ended = gesture_;
    const LaneDrag drag = ended.pick.drag;
    if (trackPointers_.Count() > 0) return void(gesture_.pick.drag = drag == LaneDrag::Zoom ? LaneDrag::None : drag);
    EndTrackDrag(released && drag == LaneDrag::Scrub && Time::Unscaled() - ended.lastMove < FlingWindow &&
                 std::abs(ended.velocity) > MinFling);
    if (released && !ended.moved && drag != LaneDrag::None && drag != LaneDrag::Zoom) TapTrack(ended.pick);
}

void TimelineGestures::EndTrackDrag(bool fling) {
    if (std::exchange(gesture_.pick.drag, LaneDrag::None) == LaneDrag::None) return;
    if (std::exchange(view_.frozen, false) && gesture_.moved) desk_.scrubTarget = gesture_.restoreTime;
    if (fling) fling_ = gesture_.velocity;
    else desk_.EndScrub();
    desk_.CommitUndo(desk_.dragBefore);
}

void TimelineGestures::OnTrackWheel(doc::Wheel& wheel) {
    if (view_.pps <= 0) return;
    wheel.Stop();
    const bool shift = Has(wheel.keys, Modifiers::Shift);
    const float along = shift ? wheel.turn.y : wheel.turn.x;
    if (along != 0 && (shift || std::abs(wheel.turn.x) > std::abs(wheel.turn.y)))
        desk_.scrubTarget = view_.ViewTime() + along * WheelScrub / view_.pps;
    else view_.pps *= std::pow(1 + WheelZoomStep, -wheel.turn.y);
}

void TimelineGestures::UpdateFling() {
    if (fling_ == 0) return;
    const float time = Desk::Playhead() + Time::UnscaledDelta() * fling_;
    fling_ *= std::exp(-FlingDecay * Time::UnscaledDelta());
    Desk::Player().SetTime(time);
    if (time == Playable(time) && std::abs(fling_) >= MinFling) return;
    fling_ = 0;
    desk_.EndScrub();
}

// ---- What is under the pointer

TimelineGestures::Pick TimelineGestures::PickLaneItem(Vec2 at) {
    const Lanes::Lane* const lane = view_.Shows(at.y) ? lanes_.BandAt(at.y) : nullptr;
    if (!lane) return {};
    ReplayEdit& edit = Desk::Edit();
    const bool shots = lane == &lanes_.All()[Lanes::kShots];
    const float time = view_.TimeAtX(at.x), slop = GrabSlop / view_.pps;
    auto clips = lane->clips | std::views::reverse |
                 std::views::filter([row = Lanes::RowAt(*lane, at.y)](const Lanes::LaneClip& clip) {
                     return clip.item && clip.row == row;
                 });

    if (const ReplayCameraKey* key = shots ? KeyNear(edit, time, slop) : nullptr)
        return {LaneDrag::Move, EditItem::Of(edit, key)};
    for (const Lanes::LaneClip& clip : clips) {
        if (clip.item != desk_.selected || clip.item.Is<ReplaySound>()) continue;
        if (std::abs(clip.span.start - time) <= slop) return {LaneDrag::Start, clip.item};
        if (std::abs(clip.span.end - time) <= slop) return {LaneDrag::End, clip.item};
    }
    const auto away = [&](float cut) { return std::abs(cut - time); };
    if (const auto seam = std::ranges::min_element(lanes_.Seams(), {}, away);
        shots && seam != lanes_.Seams().end() && away(*seam) <= SeamGrab / view_.pps)
        return {LaneDrag::Cut, {}, *seam};
    for (const Lanes::LaneClip& clip : clips)
        if (clip.span.Holds(time)) return {LaneDrag::Move, clip.item, time - clip.span.start};
    return {};
}

void TimelineGestures::TapTrack(const Pick& pick) {
    if (pick.drag == LaneDrag::Cut) return sheet_.OpenCut(pick.grab);
    sheet_.CommitSheetEdit();
    desk_.Select(pick.item);
    desk_.cutTime.reset();
    if (const auto* key = desk_.Selected<ReplayCameraKey>()) {
        Desk::Camera().mode = ReplayCameraMode::Keyframed;
        desk_.scrubTarget = key->time;
    }
    sheet_.Inspect();
}

}  // namespace game::ReplayEditing
