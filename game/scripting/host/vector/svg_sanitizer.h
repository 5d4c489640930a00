#pragma once

#include <map>

#include "game/scripting/host/vector/svg_document.h"

namespace game {

// An SVG element that has passed the checks, with its values in a standard form.
struct SvgNode {
    std::string name;
    int line = 1;
    std::map<std::string, std::string, std::less<>> attributes{};
    std::vector<SvgNode> children{};

    std::string_view Attr(std::string_view name, std::string_view absent = {}) const {
        const auto found = attributes.find(name);
        return found == attributes.end() ? absent : found->second;
    }
    bool IsGradient() const { return name == "linearGradient" || name == "radialGradient"; }
};

struct SvgSanitizeResult {
    std::optional<SvgNode> root;
    SvgDocument document;  // contains the diagnostics of the whole check

    bool Failed() const { return document.HasErrors(); }
};

// The gate for every image: it keeps what it knows, drops the rest with a warning, and stops at the first error. Any thread.
namespace SvgSanitizer {

SvgSanitizeResult Run(std::string_view text, std::string_view path = {}, const SvgLimits& = {});

// The form in which a file is stored. None: it is refused.
std::optional<std::string> Canonicalize(std::string_view text, UiDiagnostics* report = nullptr, std::string_view path = {},
                                        const SvgLimits& = {});

// Returns errors only. There are none only if the text is in the standard form already.
UiDiagnostics Check(std::string_view text, std::string_view path = {}, const SvgLimits& = {});

}  // namespace SvgSanitizer
}  // namespace game
