#pragma once

#include <fmt/format.h>
#include <algorithm>
#include <span>
#include <string>
#include <vector>

namespace VYRGames::Scripting::Ui {

// A problem of a mod's document, sheet or image.
struct UiDiagnostic {
    std::string Path;
    int Line = 1, Column = 1;
    std::string Message;
    bool Warning = false;  // something was dropped, and the rest is of use
    std::string Code;

    std::string ToString() const { return fmt::format("{}({}): {}", Path, Line, Message); }
};
using UiDiagnostics = std::vector<UiDiagnostic>;

inline const UiDiagnostic* FirstError(std::span<const UiDiagnostic> diagnostics) {
    const auto found = std::ranges::find(diagnostics, false, &UiDiagnostic::Warning);
    return found == diagnostics.end() ? nullptr : &*found;
}

}  // namespace VYRGames::Scripting::Ui
