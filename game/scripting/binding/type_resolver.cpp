#include "game/scripting/binding/type_resolver.h"

#include <algorithm>

#include "game/scripting/vm/host_member_cache.h"

namespace VYRGames::Scripting::Binding {
namespace {

constexpr std::size_t kMostParts = 16;      // of any type's name
constexpr std::size_t kLongestName = 1000;  // of a closed type: those are never freed

std::string_view WithoutArity(std::string_view name) { return name.substr(0, name.find('`')); }

}  // namespace

std::string Dotted(TypeResolver::Parts parts) {
    std::string name;
    for (const std::string& part : parts) name.append(name.empty() ? "" : ".").append(part);
    return name;
}

TypeResolver::TypeResolver(const NameList& imports, std::optional<NameList> assemblies, NameList deniedNamespacePrefixes,
                           const ScriptApiPolicy* policy)
    : Policy(ApiPolicyMatcher::For(policy)),
      assemblies_(std::move(assemblies)),
      deniedPrefixes_(std::move(deniedNamespacePrefixes)) {
    for (const std::string& name : imports) AddImport(name);
}

void TypeResolver::AddUnit(const Syntax::CompilationUnit& unit) {
    using namespace Syntax;
    for (const UsingDirective* directive : unit.Usings)
        if (!directive->IsStatic && !directive->Alias) AddImport(Dotted(directive->Name));
    known_.clear();
    for (const SyntaxNode* member : unit.Members) {
        if (auto* type = member->As<ClassDeclaration>()) known_[type->Name] = nullptr;
        if (auto* type = member->As<StructDeclaration>()) known_[type->Name] = nullptr;
        if (auto* type = member->As<InterfaceDeclaration>()) known_[type->Name] = nullptr;
        if (auto* type = member->As<EnumDeclaration>()) known_[type->Name] = nullptr;
    }
}

// Only what can lead somewhere, so that thousands of usings do not slow every name down.
void TypeResolver::AddImport(const std::string& name) {
    const auto isInside = [&](const HostType* type) {
        return ScriptNamespaceDenylist::IsDenied(type->Namespace, {&name, 1});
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
    const HostType* const outer = ResolveType(parts.first(parts.size() - 1));
    return outer ? Find(outer->Name + "+" + parts.back()) : nullptr;
}

const HostType* TypeResolver::Find(std::string_view name) const {
    return HostMemberCache::FindType(name, [&](const HostType& type) { return IsTypeDenied(type); });
}

bool TypeResolver::IsTypeDenied(const HostType& type) const {
    if (ApiPolicyMatcher::IsRuntimeType(type)) return false;
    if (!type.IsPublic && type.Module == "VYRGames.Scripting") return true;
    if (assemblies_ && !std::ranges::count(*assemblies_, type.Module)) return true;
    return (Policy && !Policy->AllowsType(type)) || ScriptNamespaceDenylist::IsDenied(type.Namespace, deniedPrefixes_);
}

const HostType* TypeResolver::ResolveGenericTypeDefinition(Parts parts, std::size_t arity) {
    if (parts.empty() || !arity) return nullptr;
    NameList named(parts.begin(), parts.end());
    named.back() += "`" + std::to_string(arity);
    return ResolveType(named);
}

const HostType* TypeResolver::ResolveTypeRef(const Syntax::TypeRef* reference) {
    using namespace Syntax;
    if (!reference) return nullptr;
    const auto resolveAll = [&](const Nodes<TypeRef>& references) {
        TypeList types;
        std::size_t length = 0;
        for (const TypeRef* each : references) {
            types.push_back(ResolveTypeRef(each));
            if (!types.back() || (length += types.back()->Name.size()) > kLongestName) return TypeList();
        }
        return types;
    };
    if (auto* keyword = reference->As<PredefinedTypeRef>()) return KeywordType(keyword->Keyword);
    if (auto* tuple = reference->As<TupleTypeRef>()) return ValueTupleTypeOf(resolveAll(tuple->Elements));
    if (auto* nullable = reference->As<NullableTypeRef>()) {
        const HostType* const element = ResolveTypeRef(nullable->ElementType);
        return element ? &NullableOf(*element) : nullptr;
    }
    if (auto* array = reference->As<ArrayTypeRef>()) {  // no expression makes one of a higher rank
        const TypeList element = resolveAll({array->ElementType});
        return element.empty() || array->Rank > 1 ? nullptr : &ArrayOf(*element[0]);
    }
    const NamedTypeRef& named = *reference->As<NamedTypeRef>();
    if (named.TypeArguments.empty()) return ResolveType(named.Parts);
    const HostType* const definition = ResolveGenericTypeDefinition(named.Parts, named.TypeArguments.size());
    return definition ? Close(*definition, resolveAll(named.TypeArguments)) : nullptr;
}

const ScriptType* TypeResolver::ResolveScriptType(std::string_view name) const {
    const auto found = ScriptTypes.find(name);
    return found == ScriptTypes.end() ? nullptr : found->second;
}

const NameList& TypeResolver::GetCandidateTypeNames() {
    if (!candidates_.empty()) return candidates_;
    for (const auto& [name, type] : ScriptTypes) candidates_.push_back(name);
    for (const HostType* type : AllHostTypes())
        if (type->IsPublic && !type->Outer && !IsTypeDenied(*type)) candidates_.emplace_back(WithoutArity(type->ShortName));
    return candidates_;
}

const std::string* TypeResolver::PolicyNoteOf(Parts parts) const {
    if (!Policy || !Policy->HasNotes() || parts.empty()) return nullptr;
    const std::string dotted = Dotted(parts);
    if (const std::string* note = Policy->NoteFor(dotted)) return note;
    for (const HostType* type : AllHostTypes()) {
        const std::string_view name = WithoutArity(type->Name);
        if (!name.ends_with(dotted) || WithoutArity(type->ShortName) != parts.back()) continue;
        if (name.size() > dotted.size() && !std::string_view(".+").contains(name[name.size() - dotted.size() - 1])) continue;
        if (const std::string* note = Policy->NoteFor(type->Name)) return note;
    }
    return nullptr;
}

}  // namespace VYRGames::Scripting::Binding
