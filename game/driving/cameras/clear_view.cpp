#include "game/driving/cameras/clear_view.h"

#include <algorithm>
#include <optional>

#include "engine/render/camera.h"
#include "engine/render/marks.h"
#include "engine/render/renderer.h"
#include "engine/render/shader.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_base.h"
#include "game/driving/vehicle/truck_root.h"

using namespace engine;

namespace game {

ClearView::ClearView()
    : before_(Camera::beforeCull.Add([this](Camera& camera) { Mark(camera); })),
      after_(Camera::afterDraw.Add([this](Camera&) { Forget(); })) {}

// The place that the camera watches, see CameraBase::OpenViewOf.
static std::optional<Vec3> Watched() {
    static const Property _Watched{"_Watched"};
    const Vec4 place = Shader::Globals().Get<Vec4>(_Watched);
    return place.w > 0 ? std::optional(Vec3{place.x, place.y, place.z}) : std::nullopt;
}

// Marks all trucks that may reach into the view. Their shaders decide which pixels go, see MakeWay in globals.shader.
void ClearView::Mark(Camera& camera) {
    constexpr float kReach = 8;  // metres: half a truck, and the widest opening
    const std::optional<Vec3> watched = Watched();
    if (&camera != Camera::Main() || !watched) return;
    const auto trucks = Find::All<TruckRoot>();
    const auto away = [&](const TruckRoot* truck) { return Distance(truck->GetTransform().Position(), *watched); };
    const auto shown = std::ranges::min_element(trucks, {}, away);
    const Vec3 eye = camera.GetTransform().Position(), way = *watched - eye;
    for (const TruckRoot* truck : trucks) {
        const Vec3 here = truck->GetTransform().Position() - eye;
        const float along = Clamp01(Dot(here, way) / std::max(Dot(way, way), 0.01f));
        if (truck == *shown || Distance(here, way * along) > kReach) continue;
        for (Renderer* renderer : truck->GetAll<Renderer>(Where::Below))
            SetMarked(*renderer, true), marked_.emplace_back(renderer);
    }
}

void ClearView::Forget() {
    for (const auto& renderer : marked_)
        if (renderer) SetMarked(*renderer, false);
    marked_.clear();
}

}  // namespace game
