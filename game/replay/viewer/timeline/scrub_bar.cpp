#include "game/replay/viewer/timeline/scrub_bar.h"

#include "game/replay/viewer/timeline/painting.h"

using namespace engine;
using engine::ui::Painter;

namespace game::ReplayEditing {

static constexpr float kArrowStep = 1;  // seconds

ScrubBar::ScrubBar(Desk& desk, std::string_view name, Kind kind) : desk_(desk), bar_(desk.Get(name)), kind_(kind) {
    bar_.Paint([this](Painter& painter) { Desk::Watching() ? PaintBar(painter) : void(); });
    desk.On<doc::PointerDown>(bar_, [this](doc::PointerDown& press) {
        bar_.Capture(press.pointer);
        press.Stop();
        desk_.BeginScrub();
        desk_.scrubTarget = BarTime(press.local.x);
    });
    desk.On<doc::PointerMove>(bar_, [this](doc::PointerMove& move) {
        if (bar_.Holds(move.pointer)) desk_.scrubTarget = BarTime(move.local.x);
    });
    bar_.On<doc::PointerUp>([this](doc::PointerUp& release) { bar_.Release(release.pointer); });
    bar_.On<doc::CaptureLost>([this](doc::CaptureLost&) { desk_.EndScrub(); });

    bar_.focusable = true;
    desk.On<doc::Step>(bar_, [this](doc::Step& step) {
        if (step.direction.x == 0) return;
        step.Stop();
        desk_.scrubTarget = Desk::Playhead() + step.direction.x * kArrowStep;
    });
}

void ScrubBar::Update() { bar_.Repaint(); }

float ScrubBar::BarTime(float x) const {
    const Rect room = bar_.ContentRect();
    return Lerp(BarRange().start, BarRange().end, room.width > 0 ? (x - room.x) / room.width : 0);
}

float ScrubBar::X(float time) const {
    const Rect room = bar_.ContentRect();
    return room.x + room.width * Clamp01((time - BarRange().start) / std::max(BarRange().Length(), 0.01f));
}

void ScrubBar::PaintBar(Painter& painter) const {
    static const doc::Word kTrack = "--track-color", kProgress = "--progress-color", kTrim = "--trim-color",
                           kHighlight = "--highlight-color";
    const doc::ResolvedStyle& style = bar_.Resolved();
    const ReplayRecording& recording = Desk::Player().Recording();
    const Rect room = bar_.ContentRect();
    const bool zoomed = kind_ == Kind::Zoomed;
    const float middle = room.y + room.height / 2, half = zoomed ? 1.5f : 2.5f;
    const auto stretch = [&](float from, float to, doc::Word colour) {
        FillRect(painter, X(from), X(to), middle - half, middle + half, style.Own(colour));
    };

    if (!zoomed && recording.rounds.size() > 1) PaintRounds(painter, middle);
    else stretch(0, Desk::Duration(), kTrack), stretch(Desk::Playback().start, Desk::Playhead(), kProgress);
    if (zoomed) PaintCuts(painter, middle);
    stretch(0, Desk::Playback().start, kTrim);
    stretch(Desk::Playback().end, Desk::Duration(), kTrim);
    for (const ReplayHighlight& highlight : recording.meta.highlights)
        FillTick(painter, X(highlight.time), 3, middle - 9, middle - 3, style.Own(kHighlight));
    FillCircle(painter, {X(Desk::Playhead()), middle}, zoomed ? 7 : 9, style.Own(kProgress));
}

void ScrubBar::PaintRounds(Painter& painter, float middle) const {
    static const doc::Word kBright[] = {"--round-color-a", "--round-color-b"},
                           kDim[] = {"--round-dim-color-a", "--round-dim-color-b"};
    const std::vector<ReplayRound>& rounds = Desk::Player().Recording().rounds;
    for (std::size_t i = 0; i < rounds.size(); i++) {
        const Colour bright = bar_.Resolved().Own(kBright[i % 2]);
        const float begin = X(rounds[i].offset), left = begin + (i ? 2 : 0);
        const float right = i + 1 < rounds.size() ? X(rounds[i + 1].offset) - 2 : X(Desk::Duration());
        FillRect(painter, left, right, middle - 2.5f, middle + 2.5f, bar_.Resolved().Own(kDim[i % 2]));
        FillRect(painter, std::max(left, X(Desk::Playback().start)), std::min(right, X(Desk::Playhead())), middle - 2.5f,
                 middle + 2.5f, bright);
        if (i == 0) continue;
        FillTick(painter, begin, 2, middle - 14, middle - 4.5f, bright);
        FillTick(painter, begin, 2, middle + 4.5f, middle + 14, bright);
    }
}

void ScrubBar::PaintCuts(Painter& painter, float middle) const {
    static const doc::Word kTick = "--tick-color", kHighlight = "--highlight-color";
    for (const ReplayCameraRegion& shot : Desk::Edit().cameraRegions)
        if (shot.start > Desk::Playback().start + CutSnap && shot.start < Desk::Playback().end - CutSnap)
            FillTick(painter, X(shot.start), 1.5f, middle - 6, middle + 6, bar_.Resolved().Own(kTick));
    for (const ReplayTransition& transition : Desk::Edit().transitions)
        FillCircle(painter, {X(transition.time), middle - 9}, 2.5f, bar_.Resolved().Own(kHighlight));
}

}  // namespace game::ReplayEditing
