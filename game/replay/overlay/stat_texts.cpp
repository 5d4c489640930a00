#include "game/replay/overlay/stat_texts.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <charconv>

#include "game/data/store/game_units.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/localization/right_to_left.h"
#include "game/framework/util/words.h"

using engine::RoundToInt;

namespace game::overlays {
namespace {

Counter CountingTo(int64_t number) {
    if (number < 1) return {};
    return [number](float p) { return Grouped(p >= 1 ? number : int64_t(std::nearbyint(double(p) * double(number)))); };
}

std::string PlaceText(const ReplayMeta& meta) {
    const std::string place = InCapitals(ToLocalizedOrdinal(meta.placement));
    return meta.racers >= 2 ? fmt::format("{} / {}", place, meta.racers) : place;
}

// In the player's units, as the run has said it.
std::string HeightText(float metres) {
    if (!GameUnits::IsMetric()) return fmt::format("{} FT", GameUnits::DistanceFromMetres(metres));
    return Language::GetTranslation(LanguageKey("replay_overlay_metres", "{0} M").With(FormatNumber(metres, "0.0")));
}

}  // namespace

std::string Grouped(int64_t number) { return FormatNumber(number, "N0", Language::FormattingCulture()); }

std::string ClockText(float seconds) {
    const int hundredths = std::max(RoundToInt(seconds * 100), 0);
    return fmt::format("{}:{:02}.{:02}", hundredths / 6000, hundredths / 100 % 60, hundredths % 100);
}

std::string TenthsText(int tenths) { return fmt::format("{}:{:02}.{}", tenths / 600, tenths / 10 % 60, tenths % 10); }

std::string InOneLine(std::span<const std::string> facts) {
    constexpr std::string_view kBetween = "  ·  ";
    if (!std::ranges::any_of(facts, HasRightToLeft)) return fmt::to_string(fmt::join(facts, kBetween));
    // Each fact is turned round by itself. Otherwise, Latin names would stay together with the numbers next to them.
    std::string line;
    for (const std::string& fact : facts)
        line = FixRightToLeft(InReadingOrder(fact)) + (line.empty() ? "" : std::string(kBetween)) + line;
    return line;
}

std::string VenueName(const ReplayMeta& meta) { return meta.levelKind == "builtin" ? meta.seriesName : meta.levelName; }

Stat StatParts(const ReplayMeta& meta, std::string_view stat) {
    if (stat == "HighestJump") return {Loc("replay_overlay_big_air", "BIG AIR"), HeightText(meta.highestJump)};
    if (stat == "FinishTime" && meta.finishTime > 0) return {Loc("replay_overlay_time", "TIME"), ClockText(meta.finishTime)};
    if (stat == "LevelName") return {Loc("replay_overlay_level", "ARENA"), VenueName(meta)};
    if (stat == "Score") return {Loc("replay_overlay_score", "SCORE"), Grouped(meta.score)};
    if (stat == "Placement" && meta.placement >= 1) return {Loc("replay_overlay_place", "PLACE"), PlaceText(meta)};
    if (stat == "PlayerName") return {Loc("replay_overlay_driver", "DRIVER"), meta.playerName};
    if (stat == "BestCombo") return {Loc("replay_overlay_combo", "BEST COMBO"), "x" + Grouped(meta.bestCombo)};
    if (stat == "BiggestDamage") return {Loc("replay_overlay_damage", "DAMAGE"), Grouped(RoundToInt(meta.biggestDamage))};
    return {};
}

std::string StatText(const ReplayMeta& meta, std::string_view stat) {
    const auto [label, value] = StatParts(meta, stat);
    return value.empty() || label.empty() ? value : Language::Joined({label, " ", value});
}

Counter StatCounter(const ReplayMeta& meta, std::string_view stat) {
    if (stat == "Score") return CountingTo(meta.score);
    if (stat == "BiggestDamage") return CountingTo(RoundToInt(meta.biggestDamage));
    if (stat == "BestCombo" && meta.bestCombo >= 2)
        return [combo = double(meta.bestCombo)](float p) { return "x" + Grouped(std::max(1, RoundToInt(p * combo))); };
    if (stat == "FinishTime" && meta.finishTime > 0)
        return [time = meta.finishTime](float p) { return ClockText(p * time); };
    return {};
}

Counter TypedCounter(const ReplayOverlay& overlay) {
    if (overlay.templateName != "score") return {};
    std::string digits = overlay.text;
    const std::string& separator = Language::FormattingCulture().groupSeparator;
    for (std::size_t at; !separator.empty() && (at = digits.find(separator)) != digits.npos;)
        digits.erase(at, separator.size());
    int64_t number = 0;
    const char* const end = digits.data() + digits.size();
    return std::from_chars(digits.data(), end, number).ptr == end ? CountingTo(number) : Counter{};
}

}  // namespace game::overlays
