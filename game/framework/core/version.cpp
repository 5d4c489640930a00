#include "game/framework/core/version.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <optional>
#include <ranges>
#include <vector>

#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "game/framework/core/version_data.h"

using namespace engine;

namespace game {
namespace {

std::optional<int> Number(std::string_view text) {
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

Version OfThisProgram() {
    const auto* data = Assets::Load<VersionScriptableObject>("VersionData");
    if (!data) return Version(engine::Application::Info().version, "unknown branch");
    Version version(data->GetFullVersion(), data->branchName);
    version.revision = data->revisionNumber;
    version.build = data->buildNumber;
    return version;
}

}  // namespace

Version::Version(std::string_view version, std::string_view branch) : branch(branch) {
    if (const std::size_t dash = version.find('-', 1); dash != version.npos) {
        feature = version.substr(dash + 1);
        version = version.substr(0, dash);
    }
    std::vector<std::optional<int>> parts;
    for (const auto part : version | std::views::split('.')) parts.push_back(Number(std::string_view(part)));
    if (parts.size() < 2) return;
    const bool whole = parts.size() <= 4 && std::ranges::all_of(parts, [](const auto& part) { return part.has_value(); });
    if (!whole) parts.resize(2);
    parts.resize(4, 0);
    major = parts[0].value_or(0);
    minor = parts[0] ? parts[1].value_or(0) : 0;
    revision = *parts[2];
    build = *parts[3];
}

const Version& Version::Application() {
    static const Version version = OfThisProgram();
    return version;
}

std::string Version::Full() const {
    return fmt::format("{}.{}.{}.{}{}{}", major, minor, revision, build, feature.empty() ? "" : "-", feature);
}
std::string Version::ToString() const {
    const std::string numbers = fmt::format("Version {}.{}.{}.{}", major, minor, revision, build);
    return branch.empty() ? numbers : fmt::format("{} (branch:{})", numbers, branch);
}

int Version::CompareTo(const Version& other, int significantParts) const {
    const int mine[] = {major, minor, build, revision}, its[] = {other.major, other.minor, other.build, other.revision};
    for (int i = 0; i < std::min(significantParts, 4); i++)
        if (mine[i] != its[i]) return mine[i] > its[i] ? 1 : -1;
    return 0;
}

}  // namespace game
