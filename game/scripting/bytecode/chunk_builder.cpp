#include "game/scripting/bytecode/chunk_builder.h"

#include "game/scripting/vm/cells.h"

namespace game::scripting {
namespace {

uint16_t Index(std::size_t index, const char* what) {
    if (index >= kNone) throw ChunkOverflow(std::string("more than 65535 ") + what + " in one body");
    return uint16_t(index);
}

// Equal bytes mean equal constants.
struct Key {
    std::string bytes;

    template <class T> void Append(const T* items, std::size_t count) {
        bytes.append(reinterpret_cast<const char*>(items), count * sizeof(T));
    }
    void operator()(const void* address) { Append(&address, 1); }
    void operator()(const std::string& name) { bytes += name; }
    void operator()(const TypeList& types) { Append(types.data(), types.size()); }
    void operator()(const DebugLocalNames& names) { Append(names.slots.data(), names.slots.size()); }
    void operator()(const StackSlot& value) {
        Append(&value.tag, 1);
        if (const auto* text = value.As<TextCell>()) Append(text->text.data(), text->text.size());
        // The bytes are odd in number, so that they never equal those of a text
        else if (const auto* type = value.As<TypeCell>()) bytes += '!', Append(&type->value, 1);
        else Append(&value.i64, 1);
    }
};

}  // namespace

uint16_t ChunkBuilder::AddConstant(Constant constant) {
    Key key{std::string(1, char(constant.index()))};
    std::visit(key, constant);
    const auto [entry, isNew] = known_.try_emplace(std::move(key.bytes), Index(chunk_.constants.size(), "constants"));
    if (isNew) chunk_.constants.push_back(std::move(constant));
    return entry->second;
}

uint16_t ChunkBuilder::ReserveLocal() { return Index(std::size_t(chunk_.localCount++), "variables"); }

uint16_t ChunkBuilder::ReserveInlineCache() {
    chunk_.caches.emplace_back();
    return Index(chunk_.caches.size() - 1, "uses of members");
}

uint8_t ChunkBuilder::Count(std::size_t arguments) {
    if (arguments > UINT8_MAX) throw ChunkOverflow("more than 255 arguments, parameters or captured variables");
    return uint8_t(arguments);
}

}  // namespace game::scripting
