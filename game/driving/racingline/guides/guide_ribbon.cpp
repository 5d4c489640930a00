#include "game/driving/racingline/guides/guide_ribbon.h"

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/racingline/guides/line_projectors.h"
#include "game/driving/racingline/guides/waypoint_renderer.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/scene/layers.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

void GuideRibbon::OnUpdate() {
    constexpr float kRedraw = 0.5f;  // metres that the truck may move before the ribbon is drawn again
    const TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
    if (!truck || (ribbon_ && !line_)) return End();
    const Vec3 at = truck->GetTransform().Position();
    if (!ribbon_) {
        RacingLine* const line = NearestRacingLine(at);
        if (!line) return;
        Begin(*line, at);
    }
    tracker_->Update(at);
    if (drawnFrom_ && Distance(*drawnFrom_, at) < kRedraw) return;
    drawnFrom_ = at;
    ribbon_->RegenerateGuidePath(at, lookAhead, joinAhead, tracker_->currentProgress, tracker_->maxProgress);
}

void GuideRibbon::Begin(RacingLine& line, Vec3 truck) {
    constexpr float kMargin = 20, kHeadroom = 3;  // metres beside the line; above and below it
    constexpr int kSamples = 512;
    Bounds box{truck, {}};
    for (const TrackNode& node : line.nodes) box.Include(node.position);
    box.half += {kMargin, kHeadroom, kMargin};
    const auto heights = std::make_shared<HeightMapData>(HeightMapData::Create(box, kSamples, Layers::Instance().ground));
    line_ = &line;
    ribbon_ = &WaypointRenderer::Create(std::vector<Paths::Point>(line.nodes.begin(), line.nodes.end()), width,
                                        line.interpDist, heights, line.looped);
    tracker_.emplace(truck, line);
}

void GuideRibbon::End() {
    if (ribbon_) Destroy(&ribbon_->GetObject());
    ribbon_ = nullptr, line_ = nullptr;
    tracker_.reset(), drawnFrom_.reset();
}

void GuideRibbon::Describe(Type<GuideRibbon>& t) {
    t.Name("GuideRibbon").Base<Behaviour>();
    t.Field("width", &GuideRibbon::width);
    t.Field("lookAhead", &GuideRibbon::lookAhead);
    t.Field("joinAhead", &GuideRibbon::joinAhead);
}

}  // namespace game
