#include "game/editor/inspector/inspector_helper.h"

#include <fmt/format.h>
#include <unordered_map>
#include <vector>

#include "engine/core/log.h"
#include "engine/types/member.h"
#include "game/framework/saving/serialization_helper.h"

using namespace engine;

namespace game {

static const Member* FindMember(const TypeRecord& type, std::string_view name) {
    return type.Find(name, Look::OfObject | Look::Public | Look::NotPublic);
}

static const Member* Reported(std::string_view what, const TypeRecord& type, std::string_view name, bool suppressError) {
    if (!suppressError) Log::Error(fmt::format("Failed to find {} with name {} on type {}", what, name, type.Name()));
    return nullptr;
}

const Member* InspectorHelper::GetMember(const TypeRecord& type, std::string_view name, bool suppressError) {
    const Member* const found = FindMember(type, name);
    if (found && (found->Kind() == MemberKind::Field || found->Kind() == MemberKind::Property)) return found;
    return Reported("field or property", type, name, suppressError);
}

const Member* InspectorHelper::GetMethod(const TypeRecord& type, std::string_view name, bool suppressError) {
    const Member* const found = FindMember(type, name);
    return found && found->Kind() == MemberKind::Method ? found : Reported("method", type, name, suppressError);
}

const Member* InspectorHelper::GetReadableMember(const TypeRecord& type, std::string_view name) {
    const Member* const found = FindMember(type, name);
    return found ? found : Reported("method, field or property", type, name, false);
}

std::span<const Member* const> InspectorHelper::SavedMembers(const TypeRecord& type) {
    static std::unordered_map<const TypeRecord*, std::vector<const Member*>> known;
    if (const auto found = known.find(&type); found != known.end()) return found->second;

    std::vector<const Member*> members;
    if (type.Base()) std::ranges::copy(SavedMembers(*type.Base()), std::back_inserter(members));
    for (const Member& member : type.Members())
        if (member.Mark<Saveable>()) members.push_back(&member);
    return known[&type] = std::move(members);
}

}  // namespace game
