#include "game/qa/reports/system_info.h"

#include <fmt/format.h>

#include "engine/app/application.h"
#include "engine/app/machine.h"
#include "engine/input/screen.h"
#include "engine/render/graphics.h"
#include "engine/types/value.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {

// The renderer asks the same of every card, so what a card could do besides is left out.
Json::Map CaptureSystemInfo() {
    const MachineFacts& machine = Machine::Facts();
    const Card& card = Graphics::Facts();
    const AppInfo& app = Application::Info();
    return {
        {"deviceName", machine.name},
        {"deviceModel", machine.model},
        {"deviceType", machine.kind},
        {"operatingSystem", machine.system},
        {"operatingSystemFamily", machine.systemFamily},
        {"processorType", machine.processor},
        {"processorCount", machine.processors},
        {"processorFrequency", machine.megahertz},
        {"systemMemorySize", machine.memory},
        {"graphicsDeviceName", card.name},
        {"graphicsDeviceVendor", card.vendor},
        {"graphicsDeviceVersion", card.version},
        {"graphicsDeviceType", card.software ? "software" : "hardware"},
        {"graphicsMemorySize", card.megabytes},
        {"maxTextureSize", card.largestTexture},
        {"screenDpi", Screen::Dpi()},
        {"appVersion", app.version},
        {"appIdentifier", app.identifier},
        {"appProductName", app.product},
        {"appCompanyName", app.company},
        {"appPlatform", app.platform},
        {"appIsDebugBuild", app.development},
        {"persistentDataPath", app.persistent.string()},
        {"temporaryCachePath", app.cache.string()},
        {"dataPath", app.installed.string()},
        {"consoleLogPath", app.log.string()},
        {"screenWidth", Screen::Width()},
        {"screenHeight", Screen::Height()},
        {"screenCurrentResolution", fmt::format("{}x{}", Screen::Native().width, Screen::Native().height)},
        {"screenFullScreen", Screen::IsFullScreen()},
        {"batteryLevel", Machine::Battery()},
        {"batteryStatus", Machine::Battery() < 0 ? "Unknown"
                          : Machine::Charging()  ? "Charging"
                                                 : "Discharging"},
        {"appSystemLanguage", machine.language},
        {"appInternetReachability", Machine::Online() ? "ReachableViaLocalAreaNetwork" : "NotReachable"},
        {"appIsFocused", Application::IsFocused()},
        {"appTargetFrameRate", Application::FrameRate()},
        {"qualityName", Value(Quality::Detail()).Text()},
        {"vsyncCount", Application::VerticalSync()},
        {"antiAliasing", Graphics::InUse().samples},
        {"anisotropicFiltering", Graphics::InUse().anisotropy},
        {"shadowQuality", Value(Quality::Shadow()).Text()},
        {"textureQuality", fmt::format("{}", Graphics::InUse().droppedMips)},
    };
}

}  // namespace game
