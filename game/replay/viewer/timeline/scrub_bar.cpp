#include "game/replay/viewer/timeline/scrub_bar.h"

#include "game/replay/viewer/timeline/painting.h"

using namespace engine;
using engine::ui::Painter;

namespace game::ReplayEditing {

static constexpr float kArrowStep = 1;  // seconds

ScrubBar::ScrubBar(Desk& desk, std::string_view name, Kind kind) : _desk(desk), _bar(desk.Get(name)), _kind(kind) {
    _bar.Paint([this](Painter& painter) { Desk::Watching() ? PaintBar(painter) : void(); });
    desk.On<doc::PointerDown>(_bar, [this](doc::PointerDown& press) {
        _bar.Capture(press.pointer);
        press.Stop();
        _desk.BeginScrub();
        _desk.scrubTarget = BarTime(press.local.x);
    });
    desk.On<doc::PointerMove>(_bar, [this](doc::PointerMove& move) {
        if (_bar.Holds(move.pointer)) _desk.scrubTarget = BarTime(move.local.x);
    });
    _bar.On<doc::PointerUp>([this](doc::PointerUp& release) { _bar.Release(release.pointer); });
    _bar.On<doc::CaptureLost>([this](doc::CaptureLost&) { _desk.EndScrub(); });

    _bar.focusable = true;
    desk.On<doc::Step>(_bar, [this](doc::Step& step) {
        if (step.direction.x == 0) return;
        step.Stop();
        _desk.scrubTarget = Desk::Playhead() + step.direction.x * kArrowStep;
    });
}

void ScrubBar::Update() { _bar.Repaint(); }

float ScrubBar::BarTime(float x) const {
    const Rect room = _bar.ContentRect();
    return Lerp(BarRange().start, BarRange().end, room.width > 0 ? (x - room.x) / room.width : 0);
}

float ScrubBar::X(float time) const {
    const Rect room = _bar.ContentRect();
    return room.x + room.width * Clamp01((time - BarRange().start) / std::max(BarRange().Length(), 0.01f));
}

void ScrubBar::PaintBar(Painter& painter) const {
    static const doc::Word kTrack = "--track-color", kProgress = "--progress-color", kTrim = "--trim-color",
                           kHighlight = "--highlight-color";
    const doc::ResolvedStyle& style = _bar.Resolved();
    const ReplayRecording& recording = Desk::Player().Recording();
    const Rect room = _bar.ContentRect();
    const bool zoomed = _kind == Kind::Zoomed;
    const float middle = room.y + room.height / 2, half = zoomed ? 1.5f : 2.5f;
    const auto stretch = [&](float from, float to, doc::Word colour) {
        FillRect(painter, X(from), X(to), middle - half, middle + half, style.Own(colour));
    };

    if (!zoomed && recording.Rounds.size() > 1) PaintRounds(painter, middle);
    else stretch(0, Desk::Duration(), kTrack), stretch(Desk::Playback().start, Desk::Playhead(), kProgress);
    if (zoomed) PaintCuts(painter, middle);
    stretch(0, Desk::Playback().start, kTrim);
    stretch(Desk::Playback().end, Desk::Duration(), kTrim);
    for (const ReplayHighlight& highlight : recording.Meta.Highlights)
        FillTick(painter, X(highlight.Time), 3, middle - 9, middle - 3, style.Own(kHighlight));
    FillCircle(painter, {X(Desk::Playhead()), middle}, zoomed ? 7 : 9, style.Own(kProgress));
}

void ScrubBar::PaintRounds(Painter& painter, float middle) const {
    static const doc::Word kBright[] = {"--round-color-a", "--round-color-b"},
                           kDim[] = {"--round-dim-color-a", "--round-dim-color-b"};
    const std::vector<ReplayRound>& rounds = Desk::Player().Recording().Rounds;
    for (std::size_t i = 0; i < rounds.size(); i++) {
        const Colour bright = _bar.Resolved().Own(kBright[i % 2]);
        const float begin = X(rounds[i].Offset), left = begin + (i ? 2 : 0);
        const float right = i + 1 < rounds.size() ? X(rounds[i + 1].Offset) - 2 : X(Desk::Duration());
        FillRect(painter, left, right, middle - 2.5f, middle + 2.5f, _bar.Resolved().Own(kDim[i % 2]));
        FillRect(painter, std::max(left, X(Desk::Playback().start)), std::min(right, X(Desk::Playhead())), middle - 2.5f,
                 middle + 2.5f, bright);
        if (i == 0) continue;
        FillTick(painter, begin, 2, middle - 14, middle - 4.5f, bright);
        FillTick(painter, begin, 2, middle + 4.5f, middle + 14, bright);
    }
}

void ScrubBar::PaintCuts(Painter& painter, float middle) const {
    static const doc::Word kTick = "--tick-color", kHighlight = "--highlight-color";
    for (const ReplayCameraRegion& shot : Desk::Edit().CameraRegions)
        if (shot.Start > Desk::Playback().start + CutSnap && shot.Start < Desk::Playback().end - CutSnap)
            FillTick(painter, X(shot.Start), 1.5f, middle - 6, middle + 6, _bar.Resolved().Own(kTick));
    for (const ReplayTransition& transition : Desk::Edit().Transitions)
        FillCircle(painter, {X(transition.Time), middle - 9}, 2.5f, _bar.Resolved().Own(kHighlight));
}

}  // namespace game::ReplayEditing
