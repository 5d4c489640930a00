#pragma once

#include "game/replay/viewer/desk.h"

namespace engine::ui {
class Painter;
}

namespace game::ReplayEditing {

// A thin bar that shows how far playback is, with its highlights, and moves it when dragged or given arrows.
// That of the watching view spans the whole recording; that of the full screen only what plays, and marks the cuts.
class ScrubBar {
public:
    enum class Kind { Whole, Zoomed };
    ScrubBar(Desk&, std::string_view name, Kind);
    ScrubBar(const ScrubBar&) = delete;

    void Update();  // call it in each frame in which the bar is visible

private:
    Range BarRange() const { return kind_ == Kind::Zoomed ? Desk::Playback() : Range{0, Desk::Duration()}; }
    float BarTime(float x) const;
    float X(float time) const;
    void PaintBar(engine::ui::Painter&) const;
    void PaintRounds(engine::ui::Painter&, float middle) const;
    void PaintCuts(engine::ui::Painter&, float middle) const;

    Desk& desk_;
    doc::Element& bar_;
    const Kind kind_;
};

}  // namespace game::ReplayEditing
