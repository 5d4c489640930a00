#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

#include "game/scripting/host/vector/geometry.h"

namespace game {

struct PathSegment {
    char command;  // lower case: from the current point
    std::vector<double> args;
};

struct TransformStep {
    std::string name;
    std::vector<double> args;
};

// The values of attributes: read from anybody's text, and written in one form. `limit` is the largest magnitude of a number.
namespace SvgSyntax {

constexpr double kAnyNumber = std::numeric_limits<double>::max();

struct Length {
    double value;  // as written: 50 for "50%"
    bool percent;
};

std::string_view Trim(std::string_view);

std::optional<double> ParseNumber(std::string_view, double limit = kAnyNumber);
std::optional<Length> ParseLength(std::string_view, bool allowPercent, double limit = kAnyNumber);
std::optional<std::vector<double>> ParseNumberList(std::string_view, double limit = kAnyNumber);
std::optional<std::vector<PathSegment>> ParsePath(std::string_view, double limit = kAnyNumber);
std::optional<std::vector<TransformStep>> ParseTransform(std::string_view, double limit = kAnyNumber);

std::string FormatNumber(double);  // rounds to the nearest thousandth
std::string FormatNumberList(std::span<const double>);
std::string FormatPath(std::span<const PathSegment>);
std::string FormatTransform(std::span<const TransformStep>);

Affine TransformMatrix(std::string_view);

std::optional<std::string> CanonicalColor(std::string_view);     // "none", "currentColor", "#rrggbb" or "#rrggbbaa"
std::optional<std::string> CanonicalPaint(std::string_view);     // what CanonicalColor returns, or "url(#id)"
std::string_view ReferencedId(std::string_view canonicalPaint);  // empty for a colour
bool IsValidId(std::string_view);
uint32_t ColorValue(std::string_view canonicalColor);  // 0xRRGGBBAA. The colour must begin with "#"

}  // namespace SvgSyntax
}  // namespace game
