#include "game/multiplayer/scenes/scene_loader.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/livery/livery_texture_cache.h"
#include "game/framework/assets/assets_api.h"
#include "game/multiplayer/scenes/scene_list.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/worlds/build_director.h"

using namespace engine;

namespace game {

static constexpr double kBetweenTries = 2;  // seconds

void CustomSceneLoader::Begin(NetworkSession& runner) { runner_ = &runner; }
void CustomSceneLoader::End(NetworkSession& runner) {
    if (runner_ == &runner) runner_ = nullptr;
}

bool CustomSceneLoader::Has(int scene) const {
    return std::ranges::any_of(open_, [&](const Open& one) { return one.number == scene && !IsLeftOver(one); });
}

void CustomSceneLoader::OpenAnew(int scene) {
    for (Open& one : open_) one.isOld |= one.number == scene;
    if (loading_ == scene) loading_.reset();
}

void CustomSceneLoader::OnLateUpdate() {
    const FusionLauncher& launcher = *FusionUtility::instance->fusionLauncher;
    const CustomNetworkSceneManager* const list = CustomNetworkSceneManager::current.Get();
    // While the connection is being restored, the arena stays as it is.
    if (switching_ || (!list && (launcher.IsReconnecting() || launcher.IsRunnerStartingOrRunning()))) return;
    // A world keeps its level, whatever its host says: while the builders' lines are silent, that may be a visitor's changed game.
    const bool isInWorld = BuildDirector::instance && Has(MultiplayerScene::LevelEditor);
    const auto isListed = [&](int scene) {
        return isInWorld ? scene == MultiplayerScene::LevelEditor : list->currentScenes.Contains(scene);
    };
    const auto old =
        std::ranges::find_if(open_, [&](const Open& one) { return !list || !isListed(one.number) || IsLeftOver(one); });
    if (old != open_.end()) {
        const Open gone = *old;
        open_.erase(old);
        return void(StartRoutine(Unload(gone)));
    }
    if (!list || isInWorld || Time::Unscaled() < nextTry_) return;
    for (const int scene : list->currentScenes)
        if (!Has(scene)) return void(StartRoutine(Load(scene)));
}

Task<> CustomSceneLoader::Load(int number) {
    switching_ = true;
    loading_ = number;
    const Ref<NetworkSession> runner = runner_;
    Log::Info(fmt::format("[MP][NetworkSceneManager] Loading scene: {}", number));
    try {
        if (runner) runner->SceneStarted();
        const Scene scene = co_await Scenes::Load(MultiplayerScene::NameOf(number), LoadMode::Add);
        if (!scene.Valid()) throw Error("There is no such scene");
        List<NetworkObject*> placed;
        for (const SceneObject* root : scene.Roots())
            for (NetworkObject* object : root->GetAll<NetworkObject>(Where::Below, Inactive::Include))
                if (object->placed) placed.push_back(object);
        open_.push_back({number, scene, !placed.empty() || number == MultiplayerScene::LevelEditor, runner, !loading_});
        if (runner && runner == runner_) runner->SceneDone(scene, placed);
        switching_ = false;
        onSceneLoadAction.Raise(number);
    } catch (const Error& error) {
        Log::Error(fmt::format("[MP][NetworkSceneManager] Scene {} failed: {}", number, error.what()));
        nextTry_ = Time::Unscaled() + kBetweenTries;
        switching_ = false;
    }
}

Task<> CustomSceneLoader::Unload(Open gone) {
    switching_ = true;
    Log::Info(fmt::format("[MP][NetworkSceneManager] Unloading scene: {}", gone.number));
    if (gone.scene.Valid()) co_await Scenes::Unload(gone.scene);
    LiveryTextureCache::TrimUnreferenced();
    co_await AssetsAPI::UnloadUnusedAssets();
    switching_ = false;
}

Task<> CustomSceneLoader::DrainPendingSceneLoadAsync() {
    return Until([this] { return !switching_; }, Life());
}

void CustomSceneLoader::Describe(Type<CustomSceneLoader>& t) {
    t.Name("MultiplayerFusion.CustomSceneLoader").Base<Behaviour>();
}

}  // namespace game
