#include "game/replay/overlay/fixtures.h"

#include "engine/ui/painter.h"
#include "game/replay/overlay/logos.h"
#include "game/replay/overlay/stat_texts.h"
#include "game/replay/playback/replay_player.h"

using namespace engine;

namespace game::overlays {
namespace {

// when the replay sign comes and goes, as shares of the transitions around the instant replay
constexpr float kReplayBugCue = 0.85f, kReplayBugOut = 0.3f;
constexpr float kReplayBugWipe = 0.4f;
constexpr float kBandWidth = 4400;

void DrawChevrons(ui::Painter& painter, const Element& art) {
    constexpr float kThick = 260, kPoint = 360, kPitch = 320;
    static const doc::Word kColours[] = {"--chevron-a", "--chevron-b"};
    const Rect box = art.ContentRect();
    int number = 0;
    for (float x = box.x - kPoint; x < box.x + box.width + kThick; x += kPitch) {
        painter.Begin();
        painter.Move({x, 0});
        for (const Vec2 corner : {Vec2{kThick, 0}, {kThick + kPoint, 0.5f}, {kThick, 1}, {0, 1}, {kPoint, 0.5f}})
            painter.Line({x + corner.x, corner.y * box.height});
        painter.Close();
        painter.colour = art.Resolved().Own(kColours[number++ % 2]);
        painter.Fill();
    }
}

}  // namespace

Fixtures::Fixtures(Element& document)
    : bug_(Part(document, "replay-bug")),
      bugClip_(Part(bug_, "replay-bug-clip")),
      bugCard_(Part(bug_, "replay-bug-card")),
      stinger_(Part(document, "stinger-root")),
      chevrons_(Part(stinger_, {}, "ov-chevrons")) {
    LabelIn(bug_, "replay-bug-text").Set(Loc("replay_overlay_replay", "REPLAY"));
    Element& art = Part(stinger_, {}, "ov-chevrons__art");
    art.Paint([&art](ui::Painter& painter) { DrawChevrons(painter, art); });
}

void Fixtures::Brand(const ReplayBranding& branding, Texture* logo) {
    for (Element* fixture : {&bug_, &stinger_}) ApplyLook(*fixture, branding), SetLogo(*fixture, logo, LogoScale(branding));
    Part(stinger_, {}, "ov-chevrons__art").Repaint();
}

bool Fixtures::EvaluateReplayBug(const ReplayPlayer& player) {
    const ReplayRepeat* repeat = player.Repeat();
    float progress = 0;
    if (!Show(bug_, repeat ? repeat->Plays() : player.Seam(progress).has_value())) return false;
    float reveal = directing::Cube(1 - Clamp01(progress / kReplayBugOut));
    if (repeat) {
        const float cue = repeat->in == ReplayTransitionType::Cut ? 0 : repeat->transitionDuration * kReplayBugCue;
        reveal = InOutCubic(Clamp01((player.RepeatElapsed() - cue) / kReplayBugWipe));
    }
    bug_.Inline().Opacity(Wipe(bug_, bugClip_, bugCard_, nullptr, {reveal}) ? 1.f : 0.f);
    return true;
}

bool Fixtures::EvaluateStinger(const ReplayPlayer& player, float frameWidth) {
    static const doc::Word kReverse = "is-reverse";
    float progress = 0;
    const std::optional<ReplayTransition> seam = player.Seam(progress);
    const ReplayTransition* transition = seam ? &*seam : player.Edit().TransitionAt(player.CurrentTime(), progress);
    if (!Show(stinger_, transition && transition->type == ReplayTransitionType::StingerChevrons)) return false;
    stinger_.Class(kReverse, transition->reverse);
    const float even = 2 * progress - 1, lingering = 0.25f * even + 0.75f * directing::Cube(even);
    Move(chevrons_, {(frameWidth + kBandWidth) / 2 * (transition->reverse ? lingering : -lingering), 0});
    return true;
}

}  // namespace game::overlays
