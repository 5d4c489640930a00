#pragma once

#include <map>

#include "game/scripting/host/vector/svg_document.h"

namespace VYRGames::Scripting::Ui {

// An element that was let through, with its values in their canonical form.
struct SvgNode {
    std::string Name;
    int Line = 1;
    std::map<std::string, std::string, std::less<>> Attributes{};
    std::vector<SvgNode> Children{};

    std::string_view Attr(std::string_view name, std::string_view absent = {}) const {
        const auto found = Attributes.find(name);
        return found == Attributes.end() ? absent : found->second;
    }
    bool IsGradient() const { return Name == "linearGradient" || Name == "radialGradient"; }
};

struct SvgSanitizeResult {
    std::optional<SvgNode> Root;
    SvgDocument Document;  // with the diagnostics of the whole run

    bool Failed() const { return Document.HasErrors(); }
};

// The gate for every image: it keeps what it knows, drops the rest with a warning, and stops at the first error. Any thread.
namespace SvgSanitizer {

SvgSanitizeResult Run(std::string_view text, std::string_view path = {}, const SvgLimits& = {});

// The form in which a file is stored. None: it is refused.
std::optional<std::string> Canonicalize(std::string_view text, UiDiagnostics* report = nullptr, std::string_view path = {},
                                        const SvgLimits& = {});

// Errors only, and none only for a text that is in that form already.
UiDiagnostics Check(std::string_view text, std::string_view path = {}, const SvgLimits& = {});

}  // namespace SvgSanitizer
}  // namespace VYRGames::Scripting::Ui
