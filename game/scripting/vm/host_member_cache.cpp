#include "game/scripting/vm/host_member_cache.h"

namespace game::scripting {
namespace {

constexpr std::string_view kPreloadedTypeNames[] = {"Engine.SceneObject",
                                                    "Engine.Transform",
                                                    "Engine.Component",
                                                    "Engine.Behaviour",
                                                    "Engine.Object",
                                                    "Engine.Body",
                                                    "Engine.Collider",
                                                    "Engine.Camera",
                                                    "Engine.Light",
                                                    "Engine.Renderer",
                                                    "Engine.MeshRenderer",
                                                    "Engine.Vec2",
                                                    "Engine.Vec3",
                                                    "Engine.Vec4",
                                                    "Engine.Quat",
                                                    "Engine.Colour",
                                                    "Engine.Colour32",
                                                    "Engine.Mat4",
                                                    "Engine.Maths",
                                                    "Engine.Time",
                                                    "Engine.Random",
                                                    "Engine.Animator",
                                                    "Engine.AudioSource",
                                                    "Engine.AudioListener",
                                                    "System.Collections.Generic.List`1",
                                                    "System.Collections.Generic.Dictionary`2",
                                                    "System.Collections.Generic.HashSet`1",
                                                    "System.Collections.Generic.IEnumerable`1",
                                                    "System.Collections.Generic.IEnumerator`1"};

const HostMember* First(const HostType& type, std::string_view name, MemberKind kind, Look look) {
    for (const HostMember* member : type.Named(name))
        if (member->kind == kind && member->IsSeen(look, type) && (kind == MemberKind::Event || member->parameters.empty()))
            return member;
    return nullptr;
}

}  // namespace

const HostType* HostMemberCache::FindType(std::string_view name, const Reject& reject) {
    const HostType* const type = FindHostType(name);
    return type && !reject(*type) ? type : nullptr;
}

MemberList HostMemberCache::GetMethods(const HostType& type, std::string_view name, Look look) {
    MemberList methods;
    for (const HostMember* member : type.Named(name))
        if ((member->kind == MemberKind::Method || member->kind == MemberKind::Constructor) && member->IsSeen(look, type))
            methods.push_back(member);
    return methods;
}

const HostMember* HostMemberCache::GetMember(const HostType& type, std::string_view name, Look look) {
    const HostMember* const field = First(type, name, MemberKind::Field, look);
    return field ? field : First(type, name, MemberKind::Property, look);
}

const HostMember* HostMemberCache::GetEvent(const HostType& type, std::string_view name) {
    return First(type, name, MemberKind::Event, PublicInstance);
}

MemberList HostMemberCache::GetIndexers(const HostType& type, std::size_t indexCount) {
    MemberList indexers;
    for (const HostMember* member : type.Named("Item"))
        if (member->kind == MemberKind::Property && indexCount && member->parameters.size() == indexCount &&
            member->IsSeen(PublicInstance, type))
            indexers.push_back(member);
    return indexers;
}

int HostMemberCache::NumericConversionScore(const HostType& from, const HostType& to) {
    if (!from.IsNumeric() || !to.IsNumeric()) return -1;
    return from.IsIntegral() == to.IsIntegral() ? 40 : from.IsIntegral() ? 30 : 5;
}

int HostMemberCache::WarmUp(const Reject& reject) {
    int count = 0;
    for (const std::string_view name : kPreloadedTypeNames)
        if (const HostType* type = FindType(name, reject)) type->Members(), count++;
    return count;
}

}  // namespace game::scripting
