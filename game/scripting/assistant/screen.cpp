#include "game/scripting/assistant/screen.h"

#include <fmt/format.h>

#include "game/scripting/assistant/text.h"

namespace game::AiScreen {
namespace {

constexpr double kGap = 8;             // distance between a control and what a script shows
constexpr double kPartOfCorner = 0.4;  // share of the panel's width and height that a corner takes up

double NumberAt(const Json& map, std::string_view key) {
    return map.AsMap() ? (*map.AsMap())[key].AsNumber().value_or(0) : 0;
}

struct Box {
    double x, y, w, h;
    explicit Box(const Json& map)
        : x(NumberAt(map, "x")), y(NumberAt(map, "y")), w(NumberAt(map, "w")), h(NumberAt(map, "h")) {}
};

// One direction of a corner: from an edge of the panel inwards.
struct Side {
    const char* name;
    bool far;      // true: the right or the bottom edge
    double size;   // width or height of the panel
    double inset;  // how far the safe area lies inside this edge

    bool Reaches(double begin, double length) const {
        return far ? begin + length > (1 - kPartOfCorner) * size : begin < kPartOfCorner * size;
    }
    double Depth(double begin, double length) const { return far ? size - begin : begin + length; }
    int Offset() const { return Whole(inset + kGap); }
    int Beyond(double depth) const { return Whole(std::max(double(Offset()), depth + kGap)); }
    static int Whole(double value) { return int(std::clamp(std::ceil(value), -1e6, 1e6)); }
};

}  // namespace

const std::string_view LayoutRule =
    "USS positions and sizes are panel units. <device> gives the screen and its safeArea in pixels (scale by panel width / "
    "width for panel units) and the panel size and reserved rects in panel units, origin top-left. Keep each element's "
    "whole "
    "box inside the safe area and off every reserved rect (the game's own buttons): work out the box from its "
    "top/left/right/bottom offsets and size, and where it would cover one, move it beside or below that control. A corner "
    "the "
    "player names means the free space nearest that corner: <free_corners> gives offsets that clear the controls there, so "
    "use "
    "one of them for the element's top/bottom and left/right.";

std::string FreeCorners(const Json::Map& device) {
    const double width = NumberAt(device["panel"], "width"), height = NumberAt(device["panel"], "height");
    if (width <= 0 || height <= 0) return "";
    const double pixelsX = NumberAt(device, "width"), pixelsY = NumberAt(device, "height");
    const double scaleX = pixelsX > 0 ? width / pixelsX : 1, scaleY = pixelsY > 0 ? height / pixelsY : 1;
    const Box safe(device["safeArea"]);
    const bool hasSafe = device["safeArea"].AsMap();
    const Side left{"left", false, width, scaleX * safe.x}, top{"top", false, height, scaleY * safe.y},
        right{"right", true, width, hasSafe ? std::max(0.0, width - scaleX * (safe.x + safe.w)) : 0},
        bottom{"bottom", true, height, hasSafe ? std::max(0.0, height - scaleY * (safe.y + safe.h)) : 0};

    std::string lines;
    for (const auto& [vertical, horizontal] : {std::pair(top, left), {top, right}, {bottom, left}, {bottom, right}}) {
        double down = 0, across = 0;
        bool taken = false;
        if (const Json::List* reserved = device["reserved"].AsList())
            for (const Json& each : *reserved) {
                const Box box(each);
                if (!each.AsMap() || !vertical.Reaches(box.y, box.h) || !horizontal.Reaches(box.x, box.w)) continue;
                down = std::max(down, vertical.Depth(box.y, box.h));
                across = std::max(across, horizontal.Depth(box.x, box.w));
                taken = true;
            }
        lines += fmt::format("{}-{}: ", vertical.name, horizontal.name);
        const std::string plain = fmt::format("{} {}, {} ", vertical.name, vertical.Offset(), horizontal.name);
        if (!taken) lines += fmt::format("{}{}\n", plain, horizontal.Offset());
        else
            lines += fmt::format("game controls here; {} them at {} {}, {} {}, or beside them at {}{}\n",
                                 vertical.far ? "above" : "below", vertical.name, vertical.Beyond(down), horizontal.name,
                                 horizontal.Offset(), plain, horizontal.Beyond(across));
    }
    return lines;
}

std::string Blocks(const Json::Map& device) {
    const std::string corners = FreeCorners(device);
    return AiText::Tagged("device", Json(device).Serialize()) +
           (corners.empty() ? "" : "<free_corners>\n" + corners + "</free_corners>\n");
}

}  // namespace game::AiScreen
