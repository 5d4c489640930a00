#include "game/replay/viewer/timeline/timeline_view.h"

#include <fmt/format.h>

#include "game/replay/viewer/timeline/painting.h"

using namespace engine;
using engine::ui::Painter;

namespace game::ReplayEditing {

static constexpr float RulerSteps[] = {1 / 3.f, 0.5f, 1, 2, 5, 10, 15, 30, 60, 120}, RulerSpacing = 80;
static constexpr int RulerFps = 30;

TimelineView::TimelineView(Desk& desk, Lanes& lanes)
    : _lanes(lanes),
      _tracks(desk.Get("tracks")),
      _content(desk.Get("lanes")),
      _ruler(desk.Get("ruler-content")),
      _gutter(desk.Get("gutter")),
      _overlay(desk.Get("tracks-overlay")),
      _rulerLabels([this] -> doc::Element& {
          doc::Label& label = *_ruler.AddNew<doc::Label>();
          label.Class("replay-ruler__label");
          return label;
      }) {
    _ruler.Paint([this](Painter& painter) { Desk::Watching() && pps > 0 ? PaintRuler(painter) : void(); });
    _overlay.Paint([this](Painter& painter) { Desk::Watching() && pps > 0 ? PaintTracks(painter) : void(); });
}

void TimelineView::Update() {
    const float width = _tracks.Layout().width;
    if (!(width > 0)) return;
    if (pps <= 0) pps = width / DefaultView;
    pps = std::clamp(pps, std::min(width / Desk::Duration(), MaxZoom), MaxZoom);
    if (pps != _shownPps || Desk::Duration() != _shownDuration) ApplyZoom();
    if (!frozen) _viewTime = Desk::Playhead();
    laneScroll = std::clamp(laneScroll, 0.f, HiddenHeight());

    const float x = width / 2 - _viewTime * pps;
    _content.Inline().Translate(doc::Shift{x, -laneScroll});
    _ruler.Inline().Translate(doc::Shift{x, 0});
    _gutter.Inline().Translate(doc::Shift{0, -laneScroll});
    UpdateRuler(width);
}

void TimelineView::ApplyZoom() {
    _shownPps = pps;
    _shownDuration = Desk::Duration();
    _shownLabels = {-1, -1};
    for (doc::Element* sliding : {&_content, &_ruler}) sliding->Inline().Width(pps * Desk::Duration());
    _lanes.FitClips(pps);
    _overlay.Repaint();
    _ruler.Repaint();
}

float TimelineView::TimeAtX(float x) const { return _viewTime + (x - _tracks.World().x - _tracks.World().width / 2) / pps; }
bool TimelineView::Shows(float y) const { return y >= _tracks.World().y && y <= _tracks.World().y + _tracks.World().height; }
float TimelineView::HiddenHeight() const { return std::max(0.f, _content.Layout().height - _tracks.Layout().height); }

// ---- The ruler

float TimelineView::RulerStep(float pps) {
    for (float step : RulerSteps)
        if (step * pps >= RulerSpacing) return step;
    return std::end(RulerSteps)[-1];
}

std::string TimelineView::RulerText(float seconds) {
    const int frames = RoundToInt(seconds * RulerFps), whole = frames / RulerFps;
    return frames % RulerFps ? fmt::format("{}f", frames % RulerFps) : fmt::format("{}:{:02}", whole / 60, whole % 60);
}

void TimelineView::UpdateRuler(float width) {
    const float step = RulerStep(pps), half = width / 2 / pps;
    const int first = std::max(0, int(std::floor((_viewTime - half) / step)));
    const int last = std::min(int((_viewTime + half) / step) + 1, int(Desk::Duration() / step));
    if (std::exchange(_shownLabels, {first, last}) == std::pair(first, last)) return;
    _rulerLabels.Begin();
    for (int i = first; i <= last; i++) {
        auto& label = static_cast<doc::Label&>(_rulerLabels.Next());
        label.Set(RulerText(i * step));
        label.Inline().Left(i * step * pps);
    }
    _rulerLabels.End();
}

// ---- What is painted

void TimelineView::PaintRuler(Painter& painter) const {
    const doc::ResolvedStyle& style = _ruler.Resolved();
    const ReplayRecording& recording = Desk::Player().Recording();
    const float bottom = _ruler.Layout().height, half = RulerStep(pps) / 2;
    const Colour tick = style.Own("--tick-color");
    for (int i = 0; i <= int(Desk::Duration() / half); i++)
        FillTick(painter, i * half * pps, 1, bottom - (i % 2 ? 3 : 6), bottom, tick);
    for (const ReplayHighlight& highlight : recording.Meta.Highlights)
        FillTick(painter, highlight.Time * pps, 4, bottom - 4, bottom, style.Own("--highlight-color"));
    const std::vector<ReplayRound>& rounds = recording.Rounds;
    for (std::size_t i = 0; rounds.size() > 1 && i < rounds.size(); i++)
        FillRect(painter, rounds[i].Offset * pps + (i ? 2 : 0),
                 i + 1 < rounds.size() ? rounds[i + 1].Offset * pps - 2 : Desk::Duration() * pps, 0, 3,
                 style.Own(i % 2 ? "--round-color-b" : "--round-color-a"));
}

void TimelineView::PaintTracks(Painter& painter) const {
    const doc::ResolvedStyle& style = _overlay.Resolved();
    const Colour beatColour = style.Own("--beat-color"), downbeatColour = style.Own("--downbeat-color");
    for (const Lanes::Lane& lane : _lanes.All()) {
        const float bottom = lane.band.Layout().y + lane.band.Layout().height;
        for (const auto& [clip, beats] : lane.beats)
            for (const auto& [time, down] : beats)
                FillTick(painter, time * pps, 1.5f, bottom - (down ? 12 : 7), bottom - 3,
                         down ? downbeatColour : beatColour);
    }
    const float height = _overlay.Layout().height;
    FillRect(painter, 0, Desk::Playback().start * pps, 0, height, style.Own("--trim-color"));
    FillRect(painter, Desk::Playback().end * pps, Desk::Duration() * pps, 0, height, style.Own("--trim-color"));
    for (const ReplayRound& round : Desk::Player().Recording().Rounds)
        if (round.FirstTick > 0) FillTick(painter, round.Offset * pps, 2, 0, height, style.Own("--round-line-color"));
}

}  // namespace game::ReplayEditing
