#include "game/scripting/vm/cells.h"

#include "game/scripting/diagnostic.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"

namespace game::scripting {

StackSlot MakeText(std::u16string_view text) { return Make<TextCell>(HeapText(text)); }
StackSlot MakeText(std::string_view utf8) { return MakeText(ToUtf16(utf8)); }

std::string Utf8Of(const StackSlot& value) {
    const auto* const text = value.As<TextCell>();
    if (!text) return {};
    Budget::fuel -= int64_t(text->text.size() / 4);
    return ToUtf8(text->text);
}

Held<ListCell> MakeArray(const HostType& element, int64_t length) {
    if (length < 0) Fail("Array length cannot be negative");
    const auto array = Make<ListCell>(ArrayOf(element));
    Budget::CountAllocation(length, array->type->shortName);
    array->items.assign(std::size_t(length), DefaultOf(&element));
    return array;
}

}  // namespace game::scripting
