#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/types/member.h"
#include "game/editor/inspector/attributes.h"
#include "game/editor/inspector/row_options.h"

// Converts between what members hold and what rows show, for sections and documents alike.
namespace game {

// reads a number with a decimal point, or as the player's language writes it
std::optional<float> TryParseInputNumber(std::string_view);

// The numbers that a row may give a float or an int.
struct NumberRange {
    float min = 0, max = 1;
    bool isInt = false;

    static NumberRange For(const engine::Member&, float min, float max);

    float Fit(float) const;  // within the bounds; halves of whole numbers go to even
    // reads a typed number, and fits it into the bounds. None: it is no number
    std::optional<float> Typed(std::string_view) const;
    std::string Format(float) const;   // "7" or "0.50"
    engine::Value Boxed(float) const;  // for an int, the fraction is cut off
};
float NumberOf(const engine::Value&);  // 0: it is neither a float nor an int
engine::Vec2 PairOf(const engine::Value&);

// What a member holds for each of some texts: an int the index, any other the text itself.
std::vector<engine::Value> ValuesOfChoices(const engine::Member&, const std::vector<std::string>& choices);
int IndexOfChoice(const std::vector<engine::Value>& values, const engine::Value& held);  // unknown: the nearest index, or 0

engine::Colour ColorOf(const engine::Value&);                   // transparent black: it is no colour
engine::Value ColorFor(const engine::Member&, engine::Colour);  // as bytes, if the member holds a Colour32

// How a colour is edited: what the row was told, or else what the member's mark says.
struct ColorRules : ColorControlOptionsAttribute {
    ColorRules() = default;
    ColorRules(const engine::Member&, const ColorOptions&);

    engine::Colour Shown(engine::Colour colour) const { return allowTransparency ? colour : colour.WithAlpha(1); }
    std::string HexString(engine::Colour colour) const { return "#" + colour.Hex(allowTransparency); }
};

}  // namespace game
