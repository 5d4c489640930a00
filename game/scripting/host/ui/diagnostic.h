#pragma once

#include <fmt/format.h>
#include <algorithm>
#include <span>
#include <string>
#include <vector>

namespace game {

// A problem of a mod's document, sheet or image.
struct UiDiagnostic {
    std::string path;
    int line = 1, column = 1;
    std::string message;
    bool warning = false;  // something was dropped, and the rest is of use
    std::string code;

    std::string ToString() const { return fmt::format("{}({}): {}", path, line, message); }
};
using UiDiagnostics = std::vector<UiDiagnostic>;

inline const UiDiagnostic* FirstError(std::span<const UiDiagnostic> diagnostics) {
    const auto found = std::ranges::find(diagnostics, false, &UiDiagnostic::warning);
    return found == diagnostics.end() ? nullptr : &*found;
}

}  // namespace game
