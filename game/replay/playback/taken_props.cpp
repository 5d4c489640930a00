#include "game/replay/playback/taken_props.h"

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/levels/objects/effects/firework.h"

using namespace engine;

namespace game {

using enum ReplayEventType;

TakenProps::TakenProps(const ReplayRecording& recording) {
    for (const ReplayProp& recorded : recording.props) {
        Prop& prop = props_.emplace_back(recorded.live);
        if (!prop.place) continue;
        prop.flipper = prop.place->Get<ObstacleFlipperController>();
        prop.glass = prop.place->Get<GlassFractureOnCollision>();
        if (prop.flipper) prop.flipperRan |= prop.flipper->Enabled();
        if (prop.glass) prop.glass->OnRestore();
    }
    // Only switched off after all props were read, since one object may be two props.
    for (const Prop& prop : props_)
        if (prop.flipper) prop.flipper->SetEnabled(false);
}

void TakenProps::Release() {
    for (const Prop& prop : props_)
        if (prop.flipper && prop.flipperRan) prop.flipper->SetEnabled(true);
}

// Only panes that are whole at the new time are repaired. If those that stay broken were repaired first, they would burst in
// every frame while scrubbing.
void TakenProps::Seek(std::span<const ReplayEvent> soFar) {
    std::vector<bool> broken(props_.size());
    for (Prop& prop : props_) prop.clockOffset.reset();
    for (const ReplayEvent& event : soFar) {
        if (event.type == GlassBreak) broken[event.target] = true;
        if (event.type == GlassBreak || event.type == PropClock) Apply(event);
    }
    for (std::size_t i = 0; i < props_.size(); i++)
        if (Prop& prop = props_[i]; !broken[i] && std::exchange(prop.broken, false) && prop.glass) prop.glass->OnRestore();
}

void TakenProps::Apply(const ReplayEvent& event) {
    Prop& prop = props_[event.target];
    if (event.type == PropClock) prop.clockOffset = event.a / 1000.f;
    if (event.type == GlassBreak && prop.glass && !std::exchange(prop.broken, true)) prop.glass->Shatter(event.point);
    if (event.type == Firework && prop.place)
        if (auto* firework = prop.place->Get<FireworkData>()) firework->Fire();
}

void TakenProps::Pose(float time) const {
    for (const Prop& prop : props_)
        if (prop.flipper && prop.clockOffset) prop.flipper->PoseAt(*prop.clockOffset + time);
}

}  // namespace game
