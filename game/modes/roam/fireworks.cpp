#include "game/modes/roam/fireworks.h"

#include <vector>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/wait.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/shell/helpers/scene_helpers.h"

using namespace engine;

namespace game {

static constexpr std::size_t kMostLive = 8;
static constexpr double kLife = 8;  // seconds
static constexpr int kMostParticles = 4000, kVolley = 5;

static std::vector<Ref<SceneObject>> live;

static Task<> Retire(Ref<SceneObject> firework) {
    co_await GameSeconds(kLife);
    if (!firework) co_return;
    ParticleBudget::StopEmitting(*firework);
    Destroy(firework.Get());
}

bool WinnerFireworks::Spawn(Vec3 where) {
    std::erase_if(live, [](const auto& one) { return !one; });
    if (live.size() >= kMostLive) return false;
    const List<SceneObject*> kinds = Assets::LoadAll<SceneObject>("Effects/WinnerFireworks");
    if (kinds.empty()) return Log::Warning("[FreeroamEvents] There are no fireworks in Effects/WinnerFireworks"), false;
    SceneObject& firework = Instantiate(*kinds[std::size_t(Random::Shared().Range(0, int(kinds.size())))]);
    firework.GetTransform().SetPosition(where);
    ParticleBudget::Cap(firework, kMostParticles);
    live.emplace_back(&firework);
    Retire(&firework).Forget();
    return true;
}

void WinnerFireworks::Volley(Vec3 centre) {
    for (int i = 0; i < kVolley; i++) {
        const float turn = float(i) * 360 / kVolley + Random::Shared().Range(-25.f, 25.f);
        if (!Spawn(centre + Quat::AngleAxis(turn, Vec3::Up()) * Vec3::Forward() * Random::Shared().Range(6.f, 10.f))) return;
    }
}

}  // namespace game
