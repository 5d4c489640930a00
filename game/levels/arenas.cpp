#include "engine/assets/assets.h"
#include "game/driving/livery/livery_texture_cache.h"
#include "game/framework/qa/snagwire.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game::Generator {

static constexpr std::string_view kHome = "Game";

Task<Scene> Levels::Create(std::string name, std::string modeType) {
    for (const Scene scene : Scenes::All())
        if (scene.Name() != kHome && scene.IsLoaded()) co_await Scenes::Unload(scene);
    LiveryTextureCache::TrimUnreferenced();
    co_await Assets::DropUnused(0);  // 0 drops even what was just seen: each run parks eleven other trucks, of 10 MB each

    const bool free = modeType == "GameModeFreestyle" || modeType == "GameModePractice";
    const std::string variant = name + (free ? "_freestyle" : "_drag");
    Snagwire::MemoryMark("load: scene " + name);
    const Scene level = co_await Scenes::Load(name, LoadMode::Add);
    Snagwire::MemoryMark("load: scene " + variant);
    co_await Scenes::Load(variant, LoadMode::Add);
    if (level.Valid()) Scenes::SetActive(level);
    co_return level;
}

void Levels::ClearAll() {
    for (const Scene scene : Scenes::All())
        if (scene.Name() != kHome) Scenes::Unload(scene).Forget();
}

}  // namespace game::Generator
