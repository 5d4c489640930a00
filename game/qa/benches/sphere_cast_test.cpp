#include "game/qa/benches/sphere_cast_test.h"

#include <fmt/format.h>

#include <array>

#include "engine/core/log.h"
#include "engine/physics/query.h"
#include "engine/render/lines.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void SphereCastTest::OnUpdate() {
    constexpr float kRadius = 0.5f;
    const Vec3 from = GetTransform().Position(), down = -Vec3::Up();
    const auto hit = Physics::Sweep(Volume::Ball(from, kRadius), down, 1, {layerMask});
    auto* const line = Get<LineRenderer>();
    if (line) line->SetEnabled(hit.has_value());
    if (!hit) return;
    const float real = Distance(from, hit->point);
    Log::Info(fmt::format("{} vs {} vs {}", real, hit->distance, hit->distance / real));
    if (line)
        line->SetPoints(std::array{from + down * (hit->distance + kRadius), from,
                                   from + Normalise(hit->point - from) * hit->distance + down * kRadius});
}

void SphereCastTest::Describe(Type<SphereCastTest>& t) {
    t.Name("SphereCastTest").Base<Behaviour>();
    t.Field("layerMask", &SphereCastTest::layerMask);
}

}  // namespace game
