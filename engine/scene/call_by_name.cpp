#include "engine/scene/call_by_name.h"

#include <algorithm>

namespace engine {

const Member* FindTaker(const TypeRecord& type, std::string_view name, std::span<const Value> arguments) {
    const Member* best = nullptr;
    for (const Member* method : type.Methods(name, Look::All)) {
        const std::span<const Parameter> parameters = method->Parameters();
        if (parameters.size() > arguments.size() || (best && best->Parameters().size() >= parameters.size())) continue;
        if (std::ranges::equal(parameters, arguments.first(parameters.size()), &Parameter::Fits)) best = method;
    }
    if (best || arguments.empty()) return best;
    const Member* const property = type.Find(name, Look::All);
    return property && property->CanWrite() ? property : nullptr;
}

void CallTaker(const Member& member, Object& receiver, std::span<const Value> arguments) {
    if (member.Kind() != MemberKind::Method) return member.Set(receiver, arguments.front());
    List<Value> own(arguments.begin(), arguments.begin() + std::ptrdiff_t(member.Parameters().size()));
    member.Call(receiver, {own.data(), own.size()});
}

}  // namespace engine
