#pragma once

#include <optional>

namespace game {

// The store or family of devices that the game runs on. A Linux desktop belongs to none.
namespace Platform {

enum class Kind { Editor, GooglePlay, AppleAppStore, SteamWindows, SteamOSX, SteamLinux, XboxOne, PS4 };
using enum Kind;

inline constexpr std::optional<Kind> Current = std::nullopt;

constexpr bool IsMobile() { return Current == GooglePlay || Current == AppleAppStore; }
constexpr bool IsSteam() { return Current == SteamWindows || Current == SteamOSX || Current == SteamLinux; }
constexpr bool ShowCustomLiveries() { return true; }

}  // namespace Platform
}  // namespace game
