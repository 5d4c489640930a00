#include <filesystem>

#include "engine/app/application.h"
#include "engine/core/lifecycle.h"

using namespace engine;

namespace game {

static void DeleteStaleTelemetryFiles() {
    std::error_code ignored;
    std::filesystem::remove_all(Application::Info().persistent / "DamageTelemetry", ignored);
}

static const StartupHook cleanUp{Startup::AfterFirstScene, &DeleteStaleTelemetryFiles};

}  // namespace game
