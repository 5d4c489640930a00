#include "game/online/levels/game_settings.h"

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/task.h"
#include "engine/net/parse/query.h"

using namespace engine;

namespace game {

static const StartupHook hook{Startup::Earliest, [] { Parse::Register<GameSettings>("GameSettings"); }};

Task<> GameSettings::Initialize(Cancel token) {
    if (loaded) co_return;
    try {
        All settings;
        for (const auto& setting : co_await Parse::Query().Find<GameSettings>(token)) {
            std::string key = setting->Key();
            std::ranges::transform(key, key.begin(), [](unsigned char letter) { return char(std::tolower(letter)); });
            if (!key.empty()) settings[key] = setting->Value();
        }
        loaded = std::move(settings);
    } catch (const std::exception& failure) {
        Log::Warning(std::string("[GameSettings] Failed to load settings from Parse: ") + failure.what());
    }
}

}  // namespace game
