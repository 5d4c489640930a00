#include "game/replay/edit/texts.h"

#include "engine/types/record.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kLongest = 1000;  // bytes

void CutIn(const TypeRecord& type, void* value) {
    if (type.GetKind() == Kind::Text) return CutText(*static_cast<std::string*>(value));
    if (const ListAccess* list = type.AsList())
        for (int i = 0; i < list->Count(value); i++) CutIn(*type.Element(), list->Place(value, i));
    if (type.GetKind() == Kind::Struct)
        for (const Member* member : type.Stored())
            if (void* place = member->Place({type, value})) CutIn(member->Type(), place);
}

}  // namespace

void CutText(std::string& text) {
    if (text.size() <= kLongest) return;
    std::size_t end = kLongest;
    while (end > 0 && (uint8_t(text[end]) & 0xC0) == 0x80) end--;  // cuts between two letters, not inside one
    text.resize(end);
}

void CutTexts(ReplayMeta& meta) { CutIn(RecordOf<ReplayMeta>(), &meta); }

}  // namespace game
