#include "game/qa/remote/static_path.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <vector>

#include "engine/types/access.h"
#include "engine/types/convert.h"
#include "engine/types/member.h"

using namespace engine;

namespace game {
namespace {

// Takes the type's name off the path: the shortest beginning that names one in full, or else the first word, if only one type
// has this name in any namespace.
const TypeRecord& TakeType(std::string_view& rest) {
    const std::string_view path = rest;
    for (std::size_t end = 0; end < path.size(); end++) {
        end = std::min(path.find('.', end), path.size());
        const TypeRecord* const type = Types::Find(path.substr(0, end));
        if (!type) continue;
        rest.remove_prefix(end);
        return *type;
    }
    const std::string_view name = path.substr(0, path.find('.'));
    std::vector<const TypeRecord*> all;
    for (const TypeRecord* const type : Types::All())
        if (type->ShortName() == name) all.push_back(type);
    if (all.size() == 1) return rest.remove_prefix(name.size()), *all[0];

    constexpr std::size_t kNamed = 5;
    std::vector<std::string_view> names;
    for (std::size_t i = 0; i < std::min(all.size(), kNamed); i++) names.push_back(all[i]->Name());
    throw ArgumentError(fmt::format("Reflect: Could not find type '{}' in path: {}.", name, path) +
                        (names.empty() ? " Make sure to include the full namespace (e.g., 'MyNamespace.MyClass.Property')."
                                       : fmt::format(" Multiple types found: {}. Use full namespace to disambiguate.",
                                                     fmt::join(names, ", "))));
}

// What stands between brackets: a number, or a text in quotes.
struct Key {
    std::string_view text;
    bool isQuoted = false;
};

Key TakeKey(std::string_view& rest, std::string_view path) {
    const std::size_t first = rest.find_first_not_of(' ', 1);
    const char quote = first != rest.npos && (rest[first] == '"' || rest[first] == '\'') ? rest[first] : 0;
    const std::size_t closed = quote ? rest.find(quote, first + 1) : 0, end = rest.find(']', closed);
    if (end == rest.npos) throw ArgumentError(fmt::format("Unmatched '[' in indexer expression in path: {}", path));
    const Key key{quote ? rest.substr(first + 1, closed - first - 1) : rest.substr(1, end - 1), quote != 0};
    rest.remove_prefix(end + 1);
    return key;
}

Value ItemOf(const Value& whole, const Key& key, std::string_view path) {
    const TypeRecord& type = *whole.Type();
    if (const MapAccess* const map = type.AsMap()) {
        const std::optional<Value> wanted = Convert(key.text, map->Key());
        if (wanted && map->Place(whole.Data(), wanted->Data())) return map->Find(whole.Data(), *wanted);
        throw NothingThere(fmt::format("Key \"{}\" not found in dictionary in path: {}", key.text, path));
    }
    const ListAccess* const list = type.AsList();
    if (!list || key.isQuoted)
        throw ArgumentError(fmt::format("Type '{}' does not support {} indexer access in path: {}", type.ShortName(),
                                        key.isQuoted ? "string" : "integer", path));
    int index = 0;
    if (!FromText(key.text, index))
        throw ArgumentError(
            fmt::format("Invalid indexer '{}' in path: {} - must be an integer or quoted string", key.text, path));
    const int count = list->Count(whole.Data());
    if (index >= 0 && index < count) return list->At(whole.Data(), index);
    throw NothingThere(fmt::format("Index [{}] is out of range for list of count {} in path: {}", index, count, path));
}

}  // namespace

Value ValueAt(std::string_view path) {
    std::string_view rest = path;
    const TypeRecord* type = &TakeType(rest);
    Value now = *type;
    bool isType = true;  // `now` is the type itself, so its static members come next
    for (std::string last; !rest.empty();) {
        if (now.IsNone()) throw NothingThere(fmt::format("Null reference at {} in path: {}", last, path));
        if (!isType) type = now.Type();
        if (rest[0] == '[') {
            if (isType)
                throw ArgumentError(fmt::format("Cannot apply indexer to type '{}' in path: {}", type->ShortName(), path));
            const Key key = TakeKey(rest, path);
            now = ItemOf(now, key, path);
            last = fmt::format("indexer '[{}]'", key.text);
            continue;
        }
        if (rest[0] == '.') rest.remove_prefix(1);
        const std::string_view name = rest.substr(0, rest.find_first_of(".["));
        rest.remove_prefix(name.size());
        last = fmt::format("'{}'", name);
        const Member* const member = type->Find(name, Look::All);
        if (member && member->Kind() <= MemberKind::Property && member->Parameters().empty()) {
            now = member->Get(isType ? Target() : Target(std::as_const(now)));
            isType = false;
        } else if (const TypeRecord* const nested = Types::Find(fmt::format("{}+{}", type->Name(), name))) {
            now = *(type = nested);
            isType = true;
        } else {
            throw ArgumentError(
                fmt::format("Member '{}' not found on type '{}' in path: {}", name, type->ShortName(), path));
        }
    }
    return now;
}

Json StaticValue(std::string_view path) {
    try {
        return JsonOf(ValueAt(path));
    } catch (const NothingThere&) {
        return {};
    }
}

}  // namespace game
