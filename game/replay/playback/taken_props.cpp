#include "game/replay/playback/taken_props.h"

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/levels/objects/effects/firework.h"

using namespace engine;

namespace game {

using enum ReplayEventType;
using VYRGames::RuntimeEditor::FireworkData;

TakenProps::TakenProps(const ReplayRecording& recording) {
    for (const ReplayProp& recorded : recording.Props) {
        Prop& prop = _props.emplace_back(recorded.Live);
        if (!prop.place) continue;
        prop.flipper = prop.place->Get<ObstacleFlipperController>();
        prop.glass = prop.place->Get<GlassFractureOnCollision>();
        if (prop.flipper) prop.flipperRan |= prop.flipper->Enabled();
        if (prop.glass) prop.glass->OnRestore();
    }
    // Only now: one object may be two props.
    for (const Prop& prop : _props)
        if (prop.flipper) prop.flipper->SetEnabled(false);
}

void TakenProps::Release() {
    for (const Prop& prop : _props)
        if (prop.flipper && prop.flipperRan) prop.flipper->SetEnabled(true);
}

// A pane that is broken here and there stays so, or scrubbing would make it burst in every frame.
void TakenProps::Seek(std::span<const ReplayEvent> soFar) {
    std::vector<bool> broken(_props.size());
    for (Prop& prop : _props) prop.clockOffset.reset();
    for (const ReplayEvent& event : soFar) {
        if (event.Type == GlassBreak) broken[event.Target] = true;
        if (event.Type == GlassBreak || event.Type == PropClock) Apply(event);
    }
    for (std::size_t i = 0; i < _props.size(); i++)
        if (Prop& prop = _props[i]; !broken[i] && std::exchange(prop.broken, false) && prop.glass) prop.glass->OnRestore();
}

void TakenProps::Apply(const ReplayEvent& event) {
    Prop& prop = _props[event.Target];
    if (event.Type == PropClock) prop.clockOffset = event.A / 1000.f;
    if (event.Type == GlassBreak && prop.glass && !std::exchange(prop.broken, true)) prop.glass->Shatter(event.Point);
    if (event.Type == Firework && prop.place)
        if (auto* firework = prop.place->Get<FireworkData>()) firework->Fire();
}

void TakenProps::Pose(float time) const {
    for (const Prop& prop : _props)
        if (prop.flipper && prop.clockOffset) prop.flipper->PoseAt(*prop.clockOffset + time);
}

}  // namespace game
