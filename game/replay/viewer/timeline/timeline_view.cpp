#include "game/replay/viewer/timeline/timeline_view.h"

#include <fmt/format.h>

#include <algorithm>

#include "game/replay/viewer/timeline/painting.h"

using namespace engine;
using engine::ui::Painter;

namespace game::ReplayEditing {

static constexpr float RulerSteps[] = {1 / 3.f, 0.5f, 1, 2, 5, 10, 15, 30, 60, 120}, RulerSpacing = 80;
static constexpr int RulerFps = 30;

TimelineView::TimelineView(Desk& desk, Lanes& lanes)
    : desk_(desk),
      lanes_(lanes),
      tracks_(desk.Get("tracks")),
      content_(desk.Get("lanes")),
      ruler_(desk.Get("ruler-content")),
      gutter_(desk.Get("gutter")),
      overlay_(desk.Get("tracks-overlay")),
      rulerLabels_([this] -> doc::Element& {
          doc::Label& label = *ruler_.AddNew<doc::Label>();
          label.Class("replay-ruler__label");
          return label;
      }) {
    ruler_.Paint([this](Painter& painter) { Desk::Watching() && pps > 0 ? PaintRuler(painter) : void(); });
    overlay_.Paint([this](Painter& painter) { Desk::Watching() && pps > 0 ? PaintTracks(painter) : void(); });
}

void TimelineView::Update() {
    const float width = tracks_.Layout().width;
    if (!(width > 0)) return;
    if (pps <= 0) pps = width / DefaultView;
    pps = std::clamp(pps, std::min(width / Desk::Duration(), MaxZoom), MaxZoom);
    if (pps != shownPps_ || Desk::Duration() != shownDuration_) ApplyZoom();
    if (!frozen) viewTime_ = Desk::Playhead();
    FitLanes();
    ShowChosen();
    laneScroll = std::clamp(laneScroll, 0.f, HiddenHeight());

    const float x = width / 2 - viewTime_ * pps;
    content_.Inline().Translate(doc::Shift{x, -laneScroll});
    ruler_.Inline().Translate(doc::Shift{x, 0});
    gutter_.Inline().Translate(doc::Shift{0, -laneScroll});
    UpdateRuler(width);
}

void TimelineView::ApplyZoom() {
    shownPps_ = pps;
    shownDuration_ = Desk::Duration();
    shownLabels_ = {-1, -1};
    for (doc::Element* sliding : {&content_, &ruler_}) sliding->Inline().Width(pps * Desk::Duration());
    lanes_.FitClips(pps);
    overlay_.Repaint();
    ruler_.Repaint();
}

float TimelineView::TimeAtX(float x) const { return viewTime_ + (x - tracks_.World().x - tracks_.World().width / 2) / pps; }
bool TimelineView::Shows(float y) const { return y >= tracks_.World().y && y <= tracks_.World().y + tracks_.World().height; }

float TimelineView::HiddenHeight() const { return std::max(0.f, shownHeight_ - tracks_.Layout().height); }

// Makes the element around the lanes as high as all lanes together. By itself, it would be no higher than its window.
void TimelineView::FitLanes() {
    float bottom = 0;
    for (const Lanes::Lane& lane : lanes_.All())
        if (const Rect band = lane.band.Layout(); lane.band.Resolved().Display() != doc::Display::None)
            bottom = std::max(bottom, band.y + band.height);
    if (std::exchange(shownHeight_, bottom) != bottom) content_.Inline().Height(bottom);
}

// A song that has just been added is in a lane below the edge, on most screens. Its lane has its place a frame later.
void TimelineView::ShowChosen() {
    if (std::exchange(chosen_, desk_.selected) != desk_.selected) {
        isNewlyChosen_ = bool(chosen_);
        return;
    }
    if (!std::exchange(isNewlyChosen_, false)) return;
    for (const Lanes::Lane& lane : lanes_.All()) {
        if (!std::ranges::count(lane.clips, chosen_, &Lanes::LaneClip::item)) continue;
        const Rect band = lane.band.Layout();
        laneScroll = std::clamp(laneScroll, std::min(band.y, band.y + band.height - tracks_.Layout().height), band.y);
    }
}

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
    const int first = std::max(0, int(std::floor((viewTime_ - half) / step)));
    const int last = std::min(int((viewTime_ + half) / step) + 1, int(Desk::Duration() / step));
    if (std::exchange(shownLabels_, {first, last}) == std::pair(first, last)) return;
    rulerLabels_.Begin();
    for (int i = first; i <= last; i++) {
        auto& label = static_cast<doc::Label&>(rulerLabels_.Next());
        label.Set(RulerText(i * step));
        label.Inline().Left(i * step * pps);
    }
    rulerLabels_.End();
}

// ---- What is painted

void TimelineView::PaintRuler(Painter& painter) const {
    const doc::ResolvedStyle& style = ruler_.Resolved();
    const ReplayRecording& recording = Desk::Player().Recording();
    const float bottom = ruler_.Layout().height, half = RulerStep(pps) / 2;
    const Colour tick = style.Own("--tick-color");
    for (int i = 0; i <= int(Desk::Duration() / half); i++)
        FillTick(painter, i * half * pps, 1, bottom - (i % 2 ? 3 : 6), bottom, tick);
    for (const ReplayHighlight& highlight : recording.meta.highlights)
        FillTick(painter, highlight.time * pps, 4, bottom - 4, bottom, style.Own("--highlight-color"));
    const std::vector<ReplayRound>& rounds = recording.rounds;
    for (std::size_t i = 0; rounds.size() > 1 && i < rounds.size(); i++)
        FillRect(painter, rounds[i].offset * pps + (i ? 2 : 0),
                 i + 1 < rounds.size() ? rounds[i + 1].offset * pps - 2 : Desk::Duration() * pps, 0, 3,
                 style.Own(i % 2 ? "--round-color-b" : "--round-color-a"));
}

void TimelineView::PaintTracks(Painter& painter) const {
    const doc::ResolvedStyle& style = overlay_.Resolved();
    const Colour beatColour = style.Own("--beat-color"), downbeatColour = style.Own("--downbeat-color");
    for (const Lanes::Lane& lane : lanes_.All()) {
        const float bottom = lane.band.Layout().y + lane.band.Layout().height;
        for (const auto& [clip, beats] : lane.beats)
            for (const auto& [time, down] : beats)
                FillTick(painter, time * pps, 1.5f, bottom - (down ? 7 : 4), bottom - 1, down ? downbeatColour : beatColour);
    }
    const float height = overlay_.Layout().height;
    FillRect(painter, 0, Desk::Playback().start * pps, 0, height, style.Own("--trim-color"));
    FillRect(painter, Desk::Playback().end * pps, Desk::Duration() * pps, 0, height, style.Own("--trim-color"));
    for (const ReplayRound& round : Desk::Player().Recording().rounds)
        if (round.firstTick > 0) FillTick(painter, round.offset * pps, 2, 0, height, style.Own("--round-line-color"));
}

}  // namespace game::ReplayEditing
