#include "game/driving/damage/tearing/peel_flap_cloth.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/cloth.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

static constexpr float OutwardPush = 2;  // m/s²
static constexpr float kHardBlow = 380;

static float DistanceTo(std::span<const TornPiece::Edge> edges, Vec3 point) {
    float nearest = kInfinity;
    for (const TornPiece::Edge& edge : edges) {
        const Vec3 line = edge.b - edge.a;
        const float along = Dot(point - edge.a, line) / std::max(Dot(line, line), 1e-8f);
        nearest = std::min(nearest, Distance(point, Lerp(edge.a, edge.b, along)));
    }
    return nearest;
}

void PeelFlapCloth::Init(std::span<const TornPiece::Edge> welds, Vec3 outwards) {
    Random& chance = Random::Shared();
    localNormal_ = outwards;
    minStay_ = chance.Range(0.5f, 2.5f);
    hitsLeft_ = chance.Range(1, 3);
    const float stiff = chance.Range(0.55f, 1.f);

    Piece().ShowSkinned();
    cloth_ = &GetObject().Add<Cloth>();
    cloth_->settings = {.damping = 0.5f + 0.3f * stiff, .stretch = 1, .bend = 0.7f + 0.3f * stiff, .carried = 0.1f};

    // Near the welds it hardly moves; the far edge swings by a quarter of a metre.
    const std::span<float> reach = cloth_->Reach();
    std::ranges::transform(Piece().mesh->Data().points, reach.begin(), [&](Vec3 point) { return DistanceTo(welds, point); });
    const float farthest = std::max(std::ranges::max(reach), 0.0001f);
    for (float& each : reach) {
        const float out = each / farthest;
        each = out < 0.35f ? out / 0.35f * 0.04f : 0.04f + (0.41f - 0.23f * stiff) * (out - 0.35f) / 0.65f;
    }
}

void PeelFlapCloth::OnLateUpdate() {
    if (cloth_) cloth_->settings.push = GetTransform().DirectionToWorld(localNormal_) * OutwardPush;
}

bool PeelFlapCloth::TakeHit() { return Time::Now() - spawnedAt_ >= minStay_ && --hitsLeft_ <= 0; }

void PeelFlapCloth::Hit(float impulse) {
    if ((impulse > kHardBlow || TakeHit()) && !neverBreak) Detach();
}

void PeelFlapCloth::OnRespawn(Vec3, Vec3, Quat) {
    if (cloth_) cloth_->ForgetMotion();
}

void PeelFlapCloth::ComeLoose() {
    Random& chance = Random::Shared();
    const Vec3 thrown = GetTransform().DirectionToWorld(localNormal_) * 1.5f + chance.InSphere() * 1.2f;
    Destroy(cloth_.Get());
    Piece().LetGo(0.4f, thrown, chance.InSphere() * 5);
}

void PeelFlapCloth::Describe(Type<PeelFlapCloth>& t) { t.Name("PeelFlapCloth").Base<HangingPiece>(); }

}  // namespace game
