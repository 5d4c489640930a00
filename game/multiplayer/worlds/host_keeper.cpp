#include "game/multiplayer/worlds/host_keeper.h"

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/types/type.h"
#include "game/framework/core/keeps_program.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/world_entry.h"
#include "game/online/worlds/build_world_client.h"

using namespace engine;

namespace game {

static constexpr double kHeartbeat = 10, kSavesWithin = 30;  // seconds

void BuildSessionHostKeeper::OnUpdate() {
    const NetworkSession* const runner = FusionUtility::Runner();
    if (!runner || !runner->Running() || !runner->IsMaster() || Time::Unscaled() < nextBeat_) return;
    const auto world = BuildServerSession::TryGetWorldId(runner);
    if (!world) return;
    nextBeat_ = Time::Unscaled() + kHeartbeat;
    Beat(*world, runner->Info()->name).Forget();
}

Task<> BuildSessionHostKeeper::Beat(std::string worldId, std::string session) {
    const Ref<BuildSessionHostKeeper> self = this;
    const std::string region = FusionUtility::instance->fusionLauncher->CurrentRegion();
    const bool accepted = co_await BuildWorldClient::MarkSessionReadyAsync(worldId, session, region);
    if (accepted || !self || std::exchange(self->warned_, true)) co_return;
    Log::Warning("[BuildSessionHostKeeper] markSessionReady_v2 not accepted for world " + worldId +
                 " (claim held by another peer, or the call failed).");
}

static Task<> Release(Task<> saving, std::string worldId, std::string session) {
    const KeepsProgram keeps;
    for (const double latest = Time::Unscaled() + kSavesWithin; !saving.Done() && Time::Unscaled() < latest;)
        co_await NextFrame();
    std::move(saving).Forget();  // not stopped, since the request may still succeed
    co_await BuildWorldClient::ReleaseSessionAsync(std::move(worldId), std::move(session));
}

void BuildSessionHostKeeper::ReleaseIfLastHost(const NetworkSession* runner, Task<> saving) {
    if (!runner || !runner->Running() || !runner->IsMaster() || runner->Players().size() > 1)
        return std::move(saving).Forget();
    if (auto world = BuildServerSession::TryGetWorldId(runner))
        Release(std::move(saving), *std::move(world), runner->Info()->name).Forget();
}

void BuildSessionHostKeeper::Describe(Type<BuildSessionHostKeeper>& t) {
    t.Name("MultiplayerFusion.BuildSessionHostKeeper").Base<Behaviour>();
}

}  // namespace game
