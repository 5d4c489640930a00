#pragma once

#include "game/scripting/vm/text_builder.h"

// Formats values in the same way in all languages.
namespace game::scripting {

// Numbers as FormatNumber writes them, and "X4" in hex. Other values ignore the format.
StackSlot FormatValue(const StackSlot&, std::u16string_view format);
// Fills in a phrase such as "{0} won {1,6:N0}". Raises a FormatException.
void AppendFormat(TextBuilder&, std::u16string_view phrase, std::span<const StackSlot> values);

}  // namespace game::scripting
