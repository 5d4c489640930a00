#include "game/scripting/binding/member_diagnostics.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <numeric>
#include <set>

#include "game/framework/util/small_letters.h"
#include "game/scripting/vm/host_member_cache.h"

namespace game::scripting {

namespace {

using Lines = std::vector<std::string>;

Look LookFor(bool isStatic) { return isStatic ? HostMemberCache::PublicStatic : HostMemberCache::PublicInstance; }

std::string ParametersOf(const HostMember& member) {
    Lines parameters;
    for (const HostParameter& each : member.parameters) {
        const bool marked = each.isByRef && member.kind != MemberKind::Constructor;
        parameters.push_back(fmt::format("{}{} {}",
                                         !marked      ? ""
                                         : each.isOut ? "out "
                                                      : "ref ",
                                         each.type->DisplayName(), each.name));
    }
    return fmt::format("({})", fmt::join(parameters, ", "));
}

Lines Signatures(const HostType& type, const std::string& name, bool isStatic) {
    Lines signatures;
    for (const HostMember* method : HostMemberCache::GetMethods(type, name, LookFor(isStatic))) {
        std::string text = type.shortName + "." + name;
        if (method->IsGenericDefinition()) text += fmt::format("<{}>", fmt::join(method->genericNames, ","));
        text += ParametersOf(*method);
        if (method->type->kind != TypeKind::Void) text += " : " + method->type->DisplayName();
        if (!std::ranges::count(signatures, text)) signatures.push_back(std::move(text));
    }
    return signatures;
}

std::string Listed(std::string_view indent, std::string_view title, const Lines& entries) {
    constexpr std::size_t kMostListed = 5;
    std::string text = fmt::format("\n{}{}", indent, title);
    for (std::size_t i = 0; i < std::min(entries.size(), kMostListed); i++)
        text += fmt::format("\n{}  {}", indent, entries[i]);
    if (entries.size() > kMostListed) text += fmt::format("\n{}  (+{} more)", indent, entries.size() - kMostListed);
    return text;
}

std::string StaticnessNote(const HostType& type, const std::string& name, bool isStatic) {
    const Lines others = Signatures(type, name, !isStatic);
    if (others.empty()) return {};
    const char* const note =
        isStatic ? "\n  Note: '{0}' is an instance method on {1} — call it on a value of that type, not on the type itself."
                 : "\n  Note: '{0}' is a static method on {1} — call it as {1}.{0}(...), not on an instance.";
    return fmt::format(fmt::runtime(note), name, type.shortName) +
           Listed("    ", isStatic ? "Instance overloads:" : "Static overloads:", others);
}

std::string InheritanceNote(const HostType& type, const std::string& name, bool isStatic, bool isMethod) {
    for (const HostType* above : type.Ancestors()) {
        const bool isInterface = above->kind == TypeKind::Interface;
        for (const HostMember& member : above->Members())
            if (above->kind != TypeKind::Object && member.name == name && member.isPublic &&
                (isInterface ? !member.isStatic
                             : member.isStatic == isStatic && (member.kind == MemberKind::Method) == isMethod))
                return fmt::format("\n  Note: '{}' is defined on the {} {}.", name, isInterface ? "interface" : "base type",
                                   above->name);
    }
    return {};
}

std::string Suggestions(const HostType& type, const std::string& name, bool isStatic) {
    constexpr std::size_t kTooFar = 4, kMostSuggested = 3;
    std::set<std::pair<std::size_t, std::string>> near;
    TypeList types = type.Ancestors();
    types.push_back(&type);
    for (const HostType* each : types)
        for (const HostMember& member : each->Members())
            if (member.kind <= MemberKind::Method && member.name != name && member.IsSeen(LookFor(isStatic), type))
                near.emplace(BoundedEditDistance(InSmallLetters(name), InSmallLetters(member.name), kTooFar), member.name);
    Lines names;
    for (const auto& [distance, other] : near)
        if (distance < kTooFar && names.size() < kMostSuggested) names.push_back("'" + other + "'");
    return names.empty() ? "" : fmt::format("\n  Did you mean: {}?", fmt::join(names, ", "));
}

std::string NoMethod(const HostType& type, const std::string& name, std::size_t count, bool isStatic) {
    const Lines overloads = Signatures(type, name, isStatic);
    return fmt::format("No {}method '{}' on {} with {} argument(s).", isStatic ? "static " : "", name, type.name, count) +
           (overloads.empty() ? "" : Listed("  ", "Available overloads:", overloads)) +
           StaticnessNote(type, name, isStatic) + (overloads.empty() ? InheritanceNote(type, name, isStatic, true) : "") +
           Suggestions(type, name, isStatic);
}

}  // namespace

std::string MemberDiagnostics::NoStaticMethod(const HostType& type, const std::string& name, std::size_t count) {
    return NoMethod(type, name, count, true);
}

std::string MemberDiagnostics::NoInstanceMethod(const HostType& type, const std::string& name, std::size_t count) {
    return NoMethod(type, name, count, false);
}

std::string MemberDiagnostics::NoStaticMember(const HostType& type, const std::string& name) {
    return fmt::format("No static field or property '{}' on {}.", name, type.name) +
           InheritanceNote(type, name, true, false) + Suggestions(type, name, true);
}

std::string MemberDiagnostics::NoConstructor(const HostType& type, std::size_t count) {
    Lines entries;
    for (const HostMember* constructor : type.Constructors())
        if (constructor->isPublic) entries.push_back("new " + type.shortName + ParametersOf(*constructor));
    return fmt::format("No constructor on {} taking {} argument(s).", type.name, count) +
           (entries.empty() ? "\n  This type has no public constructors. Use a static factory method or a different type."
                            : Listed("  ", "Available constructors:", entries));
}

std::size_t BoundedEditDistance(std::string_view a, std::string_view b, std::size_t bound) {
    constexpr std::size_t kLongest = 200;  // the work grows with the square
    const auto [shorter, longer] = std::minmax({a.size(), b.size()});
    if (longer - shorter >= bound || longer > kLongest) return bound;
    std::vector<std::size_t> row(b.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (const char letter : a) {
        std::size_t diagonal = row[0]++;
        for (std::size_t j = 1; j <= b.size(); j++)
            diagonal = std::exchange(row[j], std::min({row[j] + 1, row[j - 1] + 1, diagonal + (letter != b[j - 1])}));
        if (std::ranges::min(row) >= bound) return bound;
    }
    return std::min(row.back(), bound);
}

}  // namespace game::scripting
