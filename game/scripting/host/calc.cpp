#include "game/scripting/host/calc.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

namespace game {
namespace {

int WholePartOf(float amount) { return amount > 0 ? int(std::min<double>(amount, INT32_MAX)) : 0; }

constexpr std::pair<std::string_view, std::string_view> kNamedColours[] = {
    {"red", "FF0000"},    {"cyan", "00FFFF"},    {"blue", "0000FF"},  {"darkblue", "0000A0"}, {"lightblue", "ADD8E6"},
    {"purple", "800080"}, {"yellow", "FFFF00"},  {"lime", "00FF00"},  {"fuchsia", "FF00FF"},  {"white", "FFFFFF"},
    {"silver", "C0C0C0"}, {"grey", "808080"},    {"black", "000000"}, {"orange", "FFA500"},   {"brown", "A52A2A"},
    {"maroon", "800000"}, {"green", "008000"},   {"olive", "808000"}, {"navy", "000080"},     {"teal", "008080"},
    {"aqua", "00FFFF"},   {"magenta", "FF00FF"},
};

}  // namespace

std::string ScriptCalc::FormatTime(float seconds) {
    const int whole = WholePartOf(seconds);
    return fmt::format("{}:{:02}", whole / 60, whole % 60);
}

std::string ScriptCalc::FormatTimePrecise(float seconds) {
    const int hundredths = WholePartOf(seconds * 100);
    return fmt::format("{}:{:02}.{:02}", hundredths / 6000, hundredths / 100 % 60, hundredths % 100);
}

float ScriptCalc::Remap(float value, float inMin, float inMax, float outMin, float outMax) {
    const float share = inMin == inMax ? 0 : std::clamp((value - inMin) / (inMax - inMin), 0.f, 1.f);
    return (outMax - outMin) * share + outMin;
}

std::optional<engine::Colour> ScriptColor::TryParseHtml(std::string_view text) {
    if (text.starts_with('#')) return engine::Colour::FromHex(text);
    for (const auto& [name, digits] : kNamedColours)
        if (std::ranges::equal(name, text, {}, {}, [](unsigned char letter) { return std::tolower(letter); }))
            return engine::Colour::FromHex(digits);
    return {};
}

float EngineScriptCalc::FlatDistance(engine::Vec3 a, engine::Vec3 b) { return std::hypot(b.x - a.x, b.z - a.z); }

engine::Vec3 EngineScriptCalc::Direction(engine::Vec3 from, engine::Vec3 to) {
    const engine::Vec3 way = to - from;
    const float length = std::hypot(way.x, way.y, way.z);
    return length > 0.00001f ? way / length : engine::Vec3();
}

}  // namespace game
