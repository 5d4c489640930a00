#include "game/scripting/host/ui/design/placement.h"

#include <fmt/format.h>
#include <cmath>

namespace game {
namespace {

namespace doc = engine::ui::doc;

constexpr float kUnseen = 0.5f;  // smaller changes are ignored
constexpr float kWide = 0.6f;    // share of the parent's size: an element that is larger follows the size of the screen

std::string Units(float value) { return fmt::format("{}px", int(std::lround(value))); }

struct Axis {
    const char *start, *end, *startMargin, *endMargin;
    float at, length, room;  // all without the parent's border
    float marginBefore, marginAfter;
};

void Pin(const Axis& axis, StyleChanges& changes) {
    const float middle = axis.at + axis.length / 2;
    const bool atStart = middle<axis.room / 3, atEnd = middle> axis.room * 2 / 3;
    const auto say = [&](const char* property, std::string value) { changes.emplace_back(property, std::move(value)); };
    say(axis.start, atStart ? Units(axis.at) : atEnd ? "auto" : "50%");
    say(axis.end, atEnd ? Units(axis.room - axis.at - axis.length) : "auto");
    if (!atStart && !atEnd) say(axis.startMargin, Units(axis.at - axis.room / 2));
    else if (axis.marginBefore != 0) say(axis.startMargin, "0px");
    if (axis.marginAfter != 0) say(axis.endMargin, "0px");
}

float OwnOffset(const doc::Given<doc::Length>& given) {
    return given.keyword == doc::Keyword::Value && !given.value.percent ? given.value.value : 0;
}

}  // namespace

StyleChanges PlacedAt(doc::Element& element, const engine::Rect& wanted) {
    StyleChanges changes;
    const engine::Rect now = element.Layout();
    const doc::Element& parent = *element.Parent();
    const doc::ResolvedStyle &style = element.Resolved(), &around = parent.Resolved();
    const bool isWider = std::abs(wanted.width - now.width) > kUnseen,
               isTaller = std::abs(wanted.height - now.height) > kUnseen;
    if (isWider) changes.emplace_back("width", Units(wanted.width));
    if (isTaller) changes.emplace_back("height", Units(wanted.height));

    const bool isOnPage = parent.Has("script-page"), isPinned = style.Position() == doc::Position::Absolute;
    const float right = wanted.x - now.x, down = wanted.y - now.y;
    if (std::hypot(right, down) <= kUnseen && !(isPinned && (isWider || isTaller))) return changes;
    if (!isOnPage && !isPinned) {
        changes.emplace_back("left", Units(OwnOffset(element.Inline().Left()) + right));
        changes.emplace_back("top", Units(OwnOffset(element.Inline().Top()) + down));
        return changes;
    }
    if (!isPinned) changes.emplace_back("position", "absolute");
    const float width = parent.Layout().width - around.BorderLeftWidth() - around.BorderRightWidth(),
                height = parent.Layout().height - around.BorderTopWidth() - around.BorderBottomWidth();
    if (!isWider && now.width > kWide * width)
        changes.emplace_back("width", fmt::format("{:.1f}%", 100 * now.width / width));
    if (!isTaller && now.height > kWide * height)
        changes.emplace_back("height", fmt::format("{:.1f}%", 100 * now.height / height));
    Pin({"left", "right", "margin-left", "margin-right", wanted.x - around.BorderLeftWidth(), wanted.width, width,
         style.MarginLeft(), style.MarginRight()},
        changes);
    Pin({"top", "bottom", "margin-top", "margin-bottom", wanted.y - around.BorderTopWidth(), wanted.height, height,
         style.MarginTop(), style.MarginBottom()},
        changes);
    return changes;
}

}  // namespace game
