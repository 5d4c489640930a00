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
    : _desk(desk), _lanes(lanes), _view(view), _sheet(sheet), _timeline(desk.Get("timeline")) {
    desk.On<doc::PointerDown>(_timeline, [this](doc::PointerDown& e) { OnTrackDown(e); });
    desk.On<doc::PointerMove>(_timeline, [this](doc::PointerMove& e) { OnTrackMove(e); });
    desk.On<doc::PointerUp>(_timeline, [this](doc::PointerUp& e) { ReleaseTrackPointer(e.pointer, true); });
    desk.On<doc::CaptureLost>(_timeline, [this](doc::CaptureLost& e) { ReleaseTrackPointer(e.pointer, false); });
    desk.On<doc::Wheel>(_timeline, [this](doc::Wheel& e) { OnTrackWheel(e); });
}

void TimelineGestures::ResetTimelineInput() {
    for (const auto& [pointer, at] : _trackPointers.TakeAll()) _timeline.Release(pointer);
    _gesture = {};
    _fling = 0;
    _view.frozen = false;
    _desk.dragBefore.reset();
    _desk.EndScrub();
}

bool TimelineGestures::DragsItem() const {
    return _gesture.pick.drag >= LaneDrag::Move && _gesture.pick.drag <= LaneDrag::End;
}

// ---- Pointers

void TimelineGestures::OnTrackDown(doc::PointerDown& press) {
    if (_view.pps <= 0) return;
    _timeline.Capture(press.pointer);
    press.Stop();
    _trackPointers.Add(press.pointer, press.at);
    if (std::exchange(_fling, 0) != 0) _desk.EndScrub();

    if (_trackPointers.Count() > 1) {
        if (DragsItem() && _gesture.moved) return;
        EndTrackDrag(false);
        _gesture = {.pick = {LaneDrag::Zoom}, .zoomSpread = Length(_trackPointers.Across()), .zoomPps = _view.pps};
        return;
    }
    _gesture = {.pick = PickLaneItem(press.at),
                .down = press.at,
                .downViewTime = _view.ViewTime(),
                .downScroll = _view.laneScroll,
                .restoreTime = Desk::Playhead(),
                .lastView = _view.ViewTime(),
                .lastMove = Time::Unscaled()};
    if (!DragsItem()) return;
    if (_gesture.pick.item != _desk.selected) return void(_gesture.pick.drag = LaneDrag::Scrub);
    _sheet.CommitSheetEdit();
    _desk.dragBefore = Desk::Edit();
    _view.frozen = true;
}

void TimelineGestures::OnTrackMove(const doc::PointerMove& move) {
    Vec2* const known = _trackPointers.Find(move.pointer);
    if (!known) return;
    *known = move.at;
    const LaneDrag& drag = _gesture.pick.drag;
    if (drag == LaneDrag::Zoom && _gesture.zoomSpread > 1)
        _view.pps = std::max(0.01f, _gesture.zoomPps * Length(_trackPointers.Across()) / _gesture.zoomSpread);
    if (drag == LaneDrag::None || drag == LaneDrag::Zoom) return;

    const Vec2 delta = move.at - _gesture.down;
    if (!_gesture.moved && Length(delta) < DragSlop) return;
    if (!_gesture.moved) BeginMotion(delta);
    if (drag == LaneDrag::Scrub) Scrub(delta.x);
    else if (drag == LaneDrag::Pan) _view.laneScroll = _gesture.downScroll - delta.y;
    else DragSelected(move.at.x);
}

void TimelineGestures::BeginMotion(Vec2 delta) {
    _gesture.moved = true;
    LaneDrag& drag = _gesture.pick.drag;
    if (drag == LaneDrag::Cut) drag = LaneDrag::Scrub;
    if (drag == LaneDrag::Scrub && _view.HiddenHeight() > 1 && std::abs(delta.y) > std::abs(delta.x)) drag = LaneDrag::Pan;
    else _desk.BeginScrub();
}

void TimelineGestures::Scrub(float deltaX) {
    const float view = Playable(_gesture.downViewTime - deltaX / _view.pps);
    if (const auto elapsed = float(Time::Unscaled() - _gesture.lastMove); elapsed > 0.001f) {
        _gesture.velocity += ((view - _gesture.lastView) / elapsed - _gesture.velocity) / 2;
        _gesture.lastMove = Time::Unscaled();
        _gesture.lastView = view;
    }
    _desk.scrubTarget = view;
}

void TimelineGestures::DragSelected(float x) {
    if (!_desk.dragBefore) return;  // undo has come in between
    const LaneDrag drag = _gesture.pick.drag;
    const Grip grip = drag == LaneDrag::Start ? Grip::Start : drag == LaneDrag::End ? Grip::End : Grip::Whole;
    _desk.scrubTarget = DragItem(Desk::Edit(), _desk.selected, grip, _view.TimeAtX(x) - _gesture.pick.grab, Desk::Duration(),
                                 [this](float time) { return SnapTime(time); });
    _desk.lanesDirty = true;
}

float TimelineGestures::SnapTime(float time) const {
    const float reach = SnapPx / _view.pps, toPlayhead = std::abs(_view.ViewTime() - time);
    return _lanes.SnapTime(time, _desk.selected, toPlayhead < reach ? _view.ViewTime() : time, std::min(reach, toPlayhead));
}

void TimelineGestures::ReleaseTrackPointer(int pointer, bool released) {
    if (!_trackPointers.Remove(pointer)) return;
    _timeline.Release(pointer);
    const Gesture ended = _gesture;
    const LaneDrag drag = ended.pick.drag;
    if (_trackPointers.Count() > 0) return void(_gesture.pick.drag = drag == LaneDrag::Zoom ? LaneDrag::None : drag);
    EndTrackDrag(released && drag == LaneDrag::Scrub && Time::Unscaled() - ended.lastMove < FlingWindow &&
                 std::abs(ended.velocity) > MinFling);
    if (released && !ended.moved && drag != LaneDrag::None && drag != LaneDrag::Zoom) TapTrack(ended.pick);
}

void TimelineGestures::EndTrackDrag(bool fling) {
    if (std::exchange(_gesture.pick.drag, LaneDrag::None) == LaneDrag::None) return;
    if (std::exchange(_view.frozen, false) && _gesture.moved) _desk.scrubTarget = _gesture.restoreTime;
    if (fling) _fling = _gesture.velocity;
    else _desk.EndScrub();
    _desk.CommitUndo(_desk.dragBefore);
}

void TimelineGestures::OnTrackWheel(doc::Wheel& wheel) {
    if (_view.pps <= 0) return;
    wheel.Stop();
    const bool shift = Has(wheel.keys, Modifiers::Shift);
    const float along = shift ? wheel.turn.y : wheel.turn.x;
    if (along != 0 && (shift || std::abs(wheel.turn.x) > std::abs(wheel.turn.y)))
        _desk.scrubTarget = _view.ViewTime() + along * WheelScrub / _view.pps;
    else _view.pps *= std::pow(1 + WheelZoomStep, -wheel.turn.y);
}

void TimelineGestures::UpdateFling() {
    if (_fling == 0) return;
    const float time = Desk::Playhead() + Time::UnscaledDelta() * _fling;
    _fling *= std::exp(-FlingDecay * Time::UnscaledDelta());
    Desk::Player().SetTime(time);
    if (time == Playable(time) && std::abs(_fling) >= MinFling) return;
    _fling = 0;
    _desk.EndScrub();
}

// ---- What is under the pointer

TimelineGestures::Pick TimelineGestures::PickLaneItem(Vec2 at) {
    const Lanes::Lane* const lane = _view.Shows(at.y) ? _lanes.BandAt(at.y) : nullptr;
    if (!lane) return {};
    ReplayEdit& edit = Desk::Edit();
    const bool shots = lane == &_lanes.All()[Lanes::kShots];
    const float time = _view.TimeAtX(at.x), slop = GrabSlop / _view.pps;
    auto clips = lane->clips | std::views::reverse |
                 std::views::filter([row = Lanes::RowAt(*lane, at.y)](const Lanes::LaneClip& clip) {
                     return clip.Item && clip.Row == row;
                 });

    if (const ReplayCameraKey* key = shots ? KeyNear(edit, time, slop) : nullptr)
        return {LaneDrag::Move, EditItem::Of(edit, key)};
    for (const Lanes::LaneClip& clip : clips) {
        if (clip.Item != _desk.selected || clip.Item.Is<ReplaySound>()) continue;
        if (std::abs(clip.Span.start - time) <= slop) return {LaneDrag::Start, clip.Item};
        if (std::abs(clip.Span.end - time) <= slop) return {LaneDrag::End, clip.Item};
    }
    const auto away = [&](float cut) { return std::abs(cut - time); };
    if (const auto seam = std::ranges::min_element(_lanes.Seams(), {}, away);
        shots && seam != _lanes.Seams().end() && away(*seam) <= SeamGrab / _view.pps)
        return {LaneDrag::Cut, {}, *seam};
    for (const Lanes::LaneClip& clip : clips)
        if (clip.Span.Holds(time)) return {LaneDrag::Move, clip.Item, time - clip.Span.start};
    return {};
}

void TimelineGestures::TapTrack(const Pick& pick) {
    if (pick.drag == LaneDrag::Cut) return _sheet.OpenCut(pick.grab);
    _sheet.CommitSheetEdit();
    _desk.Select(pick.item);
    _desk.cutTime.reset();
    if (const auto* key = _desk.Selected<ReplayCameraKey>()) {
        Desk::Camera().Mode = ReplayCameraMode::Keyframed;
        _desk.scrubTarget = key->Time;
    }
    _sheet.Inspect();
}

}  // namespace game::ReplayEditing
