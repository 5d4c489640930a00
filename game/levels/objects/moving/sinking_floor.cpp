#include "game/levels/objects/moving/sinking_floor.h"

#include <algorithm>

#include "engine/core/time.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/inspector/help.h"
#include "game/levels/objects/data_component.h"

namespace game {

// seconds, in which a truck that keeps going gets off without a step up to the next floor
static constexpr float kHolds = 1.2f;

void SinkingFloorData::OnStart() {
    if (!CheckArgument(floor, "m_floor", this)) return;
    rest_ = floor->GetTransform().LocalPosition();
    afterRun_.Do([this] { Reset(); });
}

void SinkingFloorData::Reset() {
    trucks_.Clear();
    sunk_ = loaded_ = 0;
    floor->GetTransform().SetLocalPosition(rest_);
}

void SinkingFloorData::OnTriggerEnter(Collider& other) {
    if (TruckRoot* const truck = TruckOf(other)) trucks_.Enter(*truck, other);
}

void SinkingFloorData::OnPhysics() {
    if (!floor) return;
    const float seconds = float(Time::FixedStep()), step = speed * seconds;
    loaded_ = trucks_.Empty() ? 0 : loaded_ + seconds;
    const float next = std::clamp(sunk_ + (loaded_ > kHolds ? step : -step), 0.f, depth);
    if (next == sunk_) return;
    sunk_ = next;
    const Transform& place = floor->GetTransform();
    floor->MoveTo(GetTransform().PointToWorld(rest_ - Vec3::Up() * sunk_), place.Rotation());
}

void SinkingFloorData::CreateControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Speed", "m_speed", 0.2f, 10, parent);
    RangeProperty(*this, "Depth", "m_depth", 1, 20, parent);
}

void SinkingFloorData::Describe(Type<SinkingFloorData>& t) {
    t.Name("SinkingFloorData").Base<BaseInspectableData>().With(InspectableGroupingAttribute{"Obstacle"});
    t.Field("m_speed", &SinkingFloorData::speed)
        .With(Saveable{"speed"}, InspectableHelpAttribute{"How fast it goes down under a truck"});
    t.Field("m_depth", &SinkingFloorData::depth).With(Saveable{"depth"});
    t.Field("m_floor", &SinkingFloorData::floor);
}

}  // namespace game
