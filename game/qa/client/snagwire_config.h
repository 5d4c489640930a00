#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/path.h"
#include "game/framework/core/config.h"
#include "game/framework/qa/snagwire_runtime.h"

namespace game {

// Where reports go. The game ships without an address, and then sends nothing to anybody; testers start it with the line that
// server/qa/start prints.
class SnagwireConfig final : public Config {
public:
    enum class StartMode { Disabled = 0, Forced = 1, Automatic = 2 };

    StartMode startMode = StartMode::Automatic;
    std::string serverUrl, apiKey;
    std::vector<SnagwireAttachmentRule> attachmentRules;

    // Length and frame rate of films in reports. With these two numbers, the game chooses what the machine can do without
    // slowing down.
    static constexpr int kBearableSeconds = 90, kBearableFps = 10;
    int videoBufferSeconds = kBearableSeconds, bugReportVideoFps = kBearableFps;
    bool audioCaptureEnabled = true;

    static const SnagwireConfig* Load();  // nullptr: there is none

    bool Works() const { return startMode != StartMode::Disabled && !serverUrl.empty() && !apiKey.empty(); }
    std::string HttpBaseUrl() const;  // the server's address without a slash at the end

    static void Describe(engine::Type<SnagwireConfig>&);
};

void Describe(engine::Type<SnagwireConfig::StartMode>&);

// Files that may go with what is reported: those of the settings, and those that the game has named.
std::vector<SnagwireAttachmentRule> EffectiveAttachmentRules();

// "[PersistentDataPath]/Replays": also [TemporaryCachePath] and [DataPath]. Nothing for a path without such a beginning.
std::optional<engine::Path> ResolvePathToken(std::string_view path);

}  // namespace game
