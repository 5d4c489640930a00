#include "game/scripting/binding/type_resolver.h"

#include <algorithm>

#include "game/scripting/vm/host_member_cache.h"

namespace game::scripting {
namespace {

constexpr std::size_t kMostParts = 16;      // the most parts of any type's name
constexpr std::size_t kLongestName = 1000;  // the longest name of a closed type, since those are never freed

std::string_view WithoutArity(std::string_view name) { return name.substr(0, name.find('`')); }

}  // namespace

std::string Dotted(TypeResolver::Parts parts) {
    std::string name;
    for (const std::string& part : parts) name.append(name.empty() ? "" : ".").append(part);
    return name;
}

TypeResolver::TypeResolver(const NameList& imports, std::optional<NameList> assemblies, NameList deniedNamespacePrefixes,
                           const ScriptApiPolicy* policy, std::map<std::string, std::string> synonyms)
    : policy(ApiPolicyMatcher::For(policy)),
      assemblies_(std::move(assemblies)),
      deniedPrefixes_(std::move(deniedNamespacePrefixes)),
      synonyms_(std::move(synonyms)) {
    for (const std::string& name : imports) AddImport(name);
}

void TypeResolver::AddUnit(const CompilationUnit& unit) {
    for (const UsingDirective* directive : unit.usings)
        if (!directive->isStatic && !directive->alias) AddImport(Dotted(directive->name));
    known_.clear();
    for (const SyntaxNode* member : unit.members) {
        if (auto* type = member->As<ClassDeclaration>()) known_[type->name] = nullptr;
        if (auto* type = member->As<StructDeclaration>()) known_[type->name] = nullptr;
        if (auto* type = member->As<InterfaceDeclaration>()) known_[type->name] = nullptr;
        if (auto* type = member->As<EnumDeclaration>()) known_[type->name] = nullptr;
    }
}

// Keeps an import only if it can lead somewhere, so that thousands of usings do not slow every name down.
void TypeResolver::AddImport(const std::string& name) {
    const auto isInside = [&](const HostType* type) {
        return ScriptNamespaceDenylist::IsDenied(type->nameSpace, {&name, 1});
    };
    if (!std::ranges::count(imports_, name) && std::ranges::any_of(AllHostTypes(), isInside)) imports_.push_back(name);
}

const HostType* TypeResolver::ResolveType(Parts parts) {
    if (parts.empty() || parts.size() > kMostParts) return nullptr;
    if (const HostType* keyword = parts.size() == 1 ? KeywordType(parts[0]) : nullptr) return keyword;
    const std::string dotted = Dotted(parts);
    if (const auto found = known_.find(dotted); found != known_.end()) return found->second;
    const HostType* const type = Search(parts, dotted);
    return known_[dotted] = type;
}

const HostType* TypeResolver::Search(Parts parts, const std::string& dotted) {
    if (const HostType* type = Find(dotted)) return type;
    for (const std::string& import : imports_)
        if (const HostType* type = Find(import + "." + dotted)) return type;
    if (const auto synonym = synonyms_.find(dotted); synonym != synonyms_.end()) return Find(synonym->second);
    const HostType* const outer = ResolveType(parts.first(parts.size() - 1));
    return outer ? Find(outer->name + "+" + parts.back()) : nullptr;
}

const HostType* TypeResolver::Find(std::string_view name) const {
    return HostMemberCache::FindType(name, [&](const HostType& type) { return IsTypeDenied(type); });
}

bool TypeResolver::IsTypeDenied(const HostType& type) const {
    if (ApiPolicyMatcher::IsRuntimeType(type)) return false;
    if (!type.isPublic && type.module == "VYRGames.Scripting") return true;
    if (assemblies_ && !std::ranges::count(*assemblies_, type.module)) return true;
    return (policy && !policy->AllowsType(type)) || ScriptNamespaceDenylist::IsDenied(type.nameSpace, deniedPrefixes_);
}

const HostType* TypeResolver::ResolveGenericTypeDefinition(Parts parts, std::size_t arity) {
    if (parts.empty() || !arity) return nullptr;
    NameList named(parts.begin(), parts.end());
    named.back() += "`" + std::to_string(arity);
    return ResolveType(named);
}

const HostType* TypeResolver::ResolveTypeRef(const TypeRef* reference) {
    if (!reference) return nullptr;
    const auto resolveAll = [&](const Nodes<TypeRef>& references) {
        TypeList types;
        std::size_t length = 0;
        for (const TypeRef* each : references) {
            types.push_back(ResolveTypeRef(each));
            if (!types.back() || (length += types.back()->name.size()) > kLongestName) return TypeList();
        }
        return types;
    };
    if (auto* keyword = reference->As<PredefinedTypeRef>()) return KeywordType(keyword->keyword);
    if (auto* tuple = reference->As<TupleTypeRef>()) return ValueTupleTypeOf(resolveAll(tuple->elements));
    if (auto* nullable = reference->As<NullableTypeRef>()) {
        const HostType* const element = ResolveTypeRef(nullable->elementType);
        return element ? &NullableOf(*element) : nullptr;
    }
    if (auto* array = reference->As<ArrayTypeRef>()) {  // no expression makes an array of a higher rank
        const TypeList element = resolveAll({array->elementType});
        return element.empty() || array->rank > 1 ? nullptr : &ArrayOf(*element[0]);
    }
    const NamedTypeRef& named = *reference->As<NamedTypeRef>();
    if (named.typeArguments.empty()) return ResolveType(named.parts);
    const HostType* const definition = ResolveGenericTypeDefinition(named.parts, named.typeArguments.size());
    return definition ? Close(*definition, resolveAll(named.typeArguments)) : nullptr;
}

const ScriptType* TypeResolver::ResolveScriptType(std::string_view name) const {
    const auto found = scriptTypes.find(name);
    return found == scriptTypes.end() ? nullptr : found->second;
}

const NameList& TypeResolver::GetCandidateTypeNames() {
    if (!candidates_.empty()) return candidates_;
    for (const auto& [name, type] : scriptTypes) candidates_.push_back(name);
    constexpr std::string_view kMachine = "VYRGames.Scripting.VirtualMachine.";  // only compiled code names these
    for (const HostType* type : AllHostTypes())
        if (type->isPublic && !type->outer && !type->name.starts_with(kMachine) && !IsTypeDenied(*type))
            candidates_.emplace_back(WithoutArity(type->shortName));
    return candidates_;
}

const std::string* TypeResolver::PolicyNoteOf(Parts parts) const {
    if (!policy || !policy->HasNotes() || parts.empty()) return nullptr;
    const std::string dotted = Dotted(parts);
    if (const std::string* note = policy->NoteFor(dotted)) return note;
    for (const HostType* type : AllHostTypes()) {
        const std::string_view name = WithoutArity(type->name);
        if (!name.ends_with(dotted) || WithoutArity(type->shortName) != parts.back()) continue;
        if (name.size() > dotted.size() && !std::string_view(".+").contains(name[name.size() - dotted.size() - 1])) continue;
        if (const std::string* note = policy->NoteFor(type->name)) return note;
    }
    return nullptr;
}

}  // namespace game::scripting
