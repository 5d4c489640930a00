#include "game/qa/support/device_snapshots.h"

#include <strings.h>

#include <algorithm>
#include <array>
#include <climits>
#include <filesystem>

#include "engine/app/application.h"
#include "engine/app/machine.h"
#include "engine/assets/preferences.h"
#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/input/screen.h"
#include "engine/render/graphics.h"
#include "game/framework/core/build_info.h"
#include "game/framework/core/version.h"
#include "game/framework/io/secret_files.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/util/trim.h"
#include "game/qa/client/snagwire_config.h"
#include "game/qa/reports/report_attachments.h"
#include "game/screens/settings/parental_lock.h"

using namespace engine;

namespace game {
namespace {

namespace fs = std::filesystem;

struct Root {
    std::string_view name;
    Path folder;
};
std::array<Root, 3> Roots() {  // not the program's folder, since anything may lie beside it
    const AppInfo& app = Application::Info();
    return {{{"persistentDataPath", app.persistent},
             {"temporaryCachePath", app.cache},
             {"dataPath", app.installed / "content"}}};
}

// The name by which support can ask for the file. Unlike a whole path, it doesn't tell who uses the machine.
std::string NameOf(const Path& file) {
    for (const auto& [name, folder] : Roots())
        if (const Path inside = file.lexically_relative(folder); !inside.empty() && *inside.begin() != "..")
            return (name / inside).generic_string();
    return file.string();
}

void ListFiles(const SnagwireAttachmentRule& rule, Json::List& files) {
    constexpr std::size_t kMost = 40;
    const std::optional<Path> folder = ResolvePathToken(rule.path);
    std::error_code failure;
    if (!folder || !fs::is_directory(*folder, failure)) return;
    for (const fs::directory_entry& entry : fs::directory_iterator(*folder, failure)) {
        const std::string name = entry.path().filename().string();
        if (files.size() == kMost) return;
        if (!entry.is_regular_file(failure) || IsSecretFile(entry.path())) continue;
        if (MatchesGlob(rule.pattern.empty() ? "*" : rule.pattern, name))
            files.push_back(
                Json::Map{{"name", name}, {"path", NameOf(entry.path())}, {"size", int64_t(entry.file_size(failure))}});
    }
    if (failure) Log::Warning("[Snagwire.SnagwireClient] chat files enumerate failed: " + failure.message());
}

// A stored value with its own type, since reading a number as a text gives nothing.
Json Preference(const std::string& key) {
    if (!Preferences::Has(key) || key == UIOptionParental::PARENT_PASSWORD_KEY) return {};
    if (const std::string text = Preferences::Text(key); !text.empty()) return text;
    if (const int whole = Preferences::Int(key, INT_MIN); whole != INT_MIN) return whole;
    return Preferences::Float(key);
}

}  // namespace

Json::Map BuildChatContextJson() {
    const Json::Map notes = SnagwireRuntime::Notes();
    Json::Map context{
        {"scene", notes["scene"]}, {"appVersion", Application::Info().version}, {"platform", Application::Info().platform}};
    if (const std::string name = SnagwireRuntime::PlayerName(); !name.empty()) context.Set("playerName", name);
    if (notes.Has("accounts")) context.Set("accounts", notes["accounts"]);
    if (const Json::Map tags = SnagwireRuntime::Tags(); !tags.IsEmpty()) context.Set("tags", tags);
    Json::List files;
    for (const SnagwireAttachmentRule& rule : EffectiveAttachmentRules()) ListFiles(rule, files);
    if (!files.empty()) context.Set("files", std::move(files));
    return context;
}

Json::Map BuildDeviceInfoJson() {
    const MachineFacts& machine = Machine::Facts();
    const Card& card = Graphics::Facts();
    const AppInfo& app = Application::Info();
    const std::string& build = BuildInfo::Get().hash;
    return {{"deviceModel", machine.model},
            {"deviceName", machine.name},
            {"deviceType", machine.kind},
            {"operatingSystem", machine.system},
            {"operatingSystemFamily", machine.systemFamily},
            {"systemMemorySize", machine.memory},
            {"processorType", machine.processor},
            {"processorCount", machine.processors},
            {"processorFrequency", machine.megahertz},
            {"graphicsDeviceName", card.name},
            {"graphicsDeviceVendor", card.vendor},
            {"graphicsDeviceVersion", card.version},
            {"graphicsMemorySize", card.megabytes},
            {"screenWidth", Screen::Width()},
            {"screenHeight", Screen::Height()},
            {"screenDpi", Screen::Dpi()},
            {"screenOrientation", Screen::Width() < Screen::Height() ? "Portrait" : "LandscapeLeft"},
            {"batteryLevel", Machine::Battery()},
            {"batteryStatus", Machine::Battery() < 0 ? "Unknown"
                              : Machine::Charging()  ? "Charging"
                                                     : "Discharging"},
            {"engineVersion", Version::Application().Full()},
            {"bundleId", app.identifier},
            {"productName", app.product},
            {"companyName", app.company},
            {"version", app.version},
            {"installMode", app.installer.empty() ? "Unknown" : app.installer},
            {"genuine", !build.empty() && !build.ends_with("+changes")},  // built from a commit, without further changes
            {"systemLanguage", machine.language},
            {"internetReachability", Machine::Online() ? "ReachableViaLocalAreaNetwork" : "NotReachable"},
            {"targetFrameRate", Application::FrameRate()},
            {"activeScene", SnagwireRuntime::Scene()}};
}

Json::Map BuildPlayerPrefsJson(std::string_view keys) {
    constexpr std::size_t kLongest = 199;
    Json::Map values;
    while (!keys.empty()) {
        const std::size_t end = std::min(keys.find('\n'), keys.size());
        const std::string key(Trim(keys.substr(0, end)));
        if (!key.empty() && key.size() <= kLongest) values.Set(key, Preference(key));
        keys.remove_prefix(std::min(end + 1, keys.size()));
    }
    return values.IsEmpty() ? Json::Map() : Json::Map{{"values", std::move(values)}};
}

Path ResolveSandboxPath(std::string_view asked) {
    const std::string text(Trim(asked));
    Path path = text;
    for (const auto& [name, folder] : Roots())
        if (strncasecmp(text.c_str(), (std::string(name) + "/").c_str(), name.size() + 1) == 0)
            path = folder / Path(text.substr(name.size() + 1));  // checked below
    path = fs::weakly_canonical(path);
    if (!path.has_filename()) path = path.parent_path();
    const bool isAllowed = path.is_absolute() && std::ranges::any_of(Roots(), [&](const Root& root) {
                               const Path inside = path.lexically_relative(fs::weakly_canonical(root.folder));
                               return !inside.empty() && *inside.begin() != "..";
                           });
    if (!isAllowed || IsSecretFile(path)) throw ArgumentError("Access denied: path is outside allowed roots");
    return path;
}

}  // namespace game
