#include "game/qa/reports/system_info.h"

#include <fmt/format.h>

#include "engine/app/application.h"
#include "engine/app/machine.h"
#include "engine/input/screen.h"
#include "engine/render/graphics.h"
#include "engine/types/value.h"
#include "game/framework/core/version.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

// What the card could do, and what the renderer does. The game only starts on cards that have all kinds of shaders but those
// for rays: the oldest versions it takes are OpenGL ES 3.2 and OpenGL 4.5. OpenGL tells neither its numbers nor how it moves pixels by itself.
static void AddGraphics(Json::Map& all, const Card& card) {
    for (const auto& [name, value] : Json::Map{{"graphicsDeviceName", card.name},
                                               {"graphicsDeviceVendor", card.vendor},
                                               {"graphicsDeviceVersion", card.version},
                                               {"graphicsDeviceType", card.software ? "software" : "hardware"},
                                               {"graphicsDeviceID", 0},
                                               {"graphicsDeviceVendorID", 0},
                                               {"graphicsMemorySize", card.megabytes},
                                               {"graphicsMultiThreaded", false},
                                               {"graphicsShaderLevel", card.openGl},
                                               {"graphicsUVStartsAtTop", false},
                                               {"maxTextureSize", card.largestTexture},
                                               {"maxCubemapSize", card.largestCube},
                                               {"maxComputeBufferInputsVertex", 0},
                                               {"npotSupport", "Full"},
                                               {"supportedRenderTargetCount", card.targets},
                                               {"supportsInstancing", true},
                                               {"supportsComputeShaders", true},
                                               {"supportsGeometryShaders", true},
                                               {"supportsTessellationShaders", true},
                                               {"supportsRayTracing", false},
                                               {"supports2DArrayTextures", true},
                                               {"supports3DTextures", true},
                                               {"supportsSparseTextures", false},
                                               {"supportsMotionVectors", false},
                                               {"supportsMultisampleAutoResolve", false},
                                               {"supportsAsyncCompute", false},
                                               {"supportsAsyncGPUReadback", true}})
        all.Set(name, value);
}

Json::Map CaptureSystemInfo() {
    const MachineFacts& machine = Machine::Facts();
    const AppInfo& app = Application::Info();
    Json::Map all{{"deviceName", machine.name},
                  {"deviceModel", machine.model},
                  {"deviceType", machine.kind},
                  // left out: whoever has this id can read the player's talks with support
                  {"deviceUniqueIdentifier", "N/A"},
                  {"operatingSystem", machine.system},
                  {"operatingSystemFamily", machine.systemFamily},
                  {"processorType", machine.processor},
                  {"processorCount", machine.processors},
                  {"processorFrequency", machine.megahertz},
                  {"systemMemorySize", machine.memory}};
    AddGraphics(all, Graphics::Facts());
    for (const auto& [name, value] : Json::Map{
             {"screenDpi", Screen::Dpi()},
             {"appVersion", app.version},
             {"appIdentifier", app.identifier},
             {"appProductName", app.product},
             {"appCompanyName", app.company},
             {"appPlatform", app.platform},
             {"appEngineVersion", Version::Application().Full()},
             {"appIsEditor", false},
             {"appRunInBackground", Application::Stored().runInBackground},
             {"appIsDebugBuild", app.development},
             {"persistentDataPath", app.persistent.string()},
             {"temporaryCachePath", app.cache.string()},
             {"dataPath", app.installed.string()},
             {"streamingAssetsPath", (app.installed / "content").string()},
             {"screenWidth", Screen::Width()},
             {"screenHeight", Screen::Height()},
             {"screenCurrentResolution",
              fmt::format("{}x{}@{}", Screen::Native().width, Screen::Native().height, Screen::Rate())},
             {"screenFullScreen", Screen::IsFullScreen()},
             {"screenOrientation", Screen::Height() > Screen::Width() ? "Portrait" : "Landscape"},
             {"batteryLevel", Machine::Battery()},
             {"batteryStatus", Machine::Battery() < 0 ? "Unknown"
                               : Machine::Charging()  ? "Charging"
                                                      : "Discharging"},
             {"appSystemLanguage", machine.language},
             {"appInternetReachability", Machine::Online() ? "ReachableViaLocalAreaNetwork" : "NotReachable"},
             {"appIsFocused", Application::IsFocused()},
             {"appTargetFrameRate", Application::FrameRate()},
             {"qualityLevel", int(Quality::Detail())},
             {"qualityName", Value(Quality::Detail()).Text()},
             {"vsyncCount", Application::VerticalSync()},
             {"antiAliasing", Graphics::InUse().samples},
             {"anisotropicFiltering", Graphics::InUse().anisotropy},
             {"shadowQuality", Value(Quality::Shadow()).Text()},
             {"shadowResolution", Value(Quality::Shadow()).Text()},
             {"textureQuality", fmt::format("{}", Graphics::InUse().droppedMips)},
             {"consoleLogPath", app.log.string()},
         })
        all.Set(name, value);
    return all;
}

}  // namespace game
