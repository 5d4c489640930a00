#pragma once

#include <algorithm>
#include <span>
#include <string_view>

// The words that overlays and brandings are written in. Files hold them. Where one is not known, the first of its list counts.
namespace game::overlays {

using Words = std::span<const std::string_view>;

inline constexpr std::string_view LiveChannels[] = {"Timer",     "Score", "Combo",  "Speed",     "Damage",   "Position",
                                                    "Driver",    "Truck", "Level",  "Open",      "Scorebug", "Minimap",
                                                    "Telemetry", "Air",   "Replay", "Countdown", "Ticker",   "Handle"};
inline constexpr std::string_view BoardTypes[] = {"Race", "Scores", "Standings"};
inline constexpr std::string_view CameraViews[] = {"onboard", "chase", "tv", "top"};
inline constexpr std::string_view Themes[] = {"inferno", "ice",   "toxic", "royal", "crimson",
                                              "gold",    "hivis", "mono",  "neon",  "camo"};
inline constexpr std::string_view Styles[] = {"broadcast", "minimal", "grunge", "arcade", "retro", "sport"};
inline constexpr std::string_view BuiltInLogos[] = {"krb", "krb_badge", "krb_series"};
inline constexpr std::string_view LogoChoices[] = {"krb", "krb_badge", "krb_series", "league", "none"};
inline constexpr std::string_view LogoShapes[] = {"auto", "square", "circle", "shield", "rounded", "banner", "hexagon"};
inline constexpr std::string_view LogoFits[] = {"shrink", "fill", "overflow"};
inline constexpr std::string_view LogoBackings[] = {"none", "plate", "outline"};
inline constexpr std::string_view Templates[] = {"title", "lower_third", "caption",  "impact", "neon",       "grunge",
                                                 "comic", "tag",         "subtitle", "score",  "stat_badge", "commentary"};
inline constexpr std::string_view CaptionedTemplates[] = {"lower_third", "score", "stat_badge"};
inline constexpr std::string_view CommentaryTemplate = "commentary";

inline constexpr float MinLogoScale = 0.6f, MaxLogoScale = 1.6f;
// the scale of a second camera's picture; at 1 it would cover nearly the whole screen
inline constexpr float InsetScale = 0.32f;
inline constexpr float ReferenceHeight = 1080;  // the height of the picture, in the units of its graphics

constexpr bool IsOneOf(Words words, std::string_view word) { return std::ranges::find(words, word) != words.end(); }

constexpr std::string_view Resolve(std::string_view own, std::string_view inherited, Words words) {
    return IsOneOf(words, own) ? own : IsOneOf(words, inherited) ? inherited : words.front();
}

constexpr bool IsMediaLogo(std::string_view logo) { return !logo.empty() && !IsOneOf(LogoChoices, logo); }

}  // namespace game::overlays
