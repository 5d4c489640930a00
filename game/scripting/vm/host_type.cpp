#include "game/scripting/vm/host_type.h"

#include <algorithm>

#include "engine/types/generic.h"
#include "game/scripting/embedding/marks.h"
#include "game/scripting/library/library.h"

namespace VYRGames::Scripting::VirtualMachine {
namespace {

using engine::TypeRecord;

constexpr std::pair<std::string_view, std::string_view> kKeywords[] = {
    {"int", "Int32"},    {"long", "Int64"},    {"short", "Int16"},     {"sbyte", "SByte"},
    {"uint", "UInt32"},  {"ulong", "UInt64"},  {"ushort", "UInt16"},   {"byte", "Byte"},
    {"float", "Single"}, {"double", "Double"}, {"decimal", "Decimal"}, {"bool", "Boolean"},
    {"char", "Char"},    {"string", "String"}, {"object", "Object"},   {"void", "Void"}};

struct Table {
    std::deque<HostType> types;
    std::unordered_map<std::string_view, HostType*> byName, libraryByShortName;
    std::unordered_map<const TypeRecord*, const HostType*> byRecord;
    std::map<std::pair<const HostType*, TypeList>, const HostType*> closed;
    std::map<std::pair<const HostMember*, TypeList>, HostMember> closedMethods;
    TypeList parameters, named;

    HostType& Add(std::string_view name, TypeKind kind, std::string_view module) {
        HostType& type = types.emplace_back();
        type.Id = uint32_t(types.size());
        type.Name = name;
        type.Kind = kind;
        type.Module = module;
        type.ShortName = name.substr(name.find_last_of(".+") + 1);
        if (name.contains('.')) type.Namespace = name.substr(0, name.rfind('.'));
        return type;
    }

    Table() {
        for (const LibraryType& declared : Library()) {
            HostType& type = Add(declared.FullName(), declared.Kind, declared.Module());
            type.Library = &declared;
            type.Arity = declared.TypeParameters().size();
            byName[type.Name] = libraryByShortName[type.ShortName] = &type;
            named.push_back(&type);
        }
        engine::Types::Start();
        for (const TypeRecord* record : engine::Types::All()) {
            HostType* type = byName.contains(record->Name()) ? byName[record->Name()] : nullptr;  // a plain kind
            if (!type) {
                type = &Add(record->Name(), KindOf(*record), record->Module());
                type->IsPublic = record->IsPublic();
                type->Arity = record->ArgumentNames().size();
                byName[type->Name] = type;
                named.push_back(type);
            }
            type->Record = record;
            byRecord[record] = type;
        }
        for (HostType& type : types)
            if (const auto outer = byName.find(std::string_view(type.Name).substr(0, type.Name.rfind('+')));
                outer != byName.end() && outer->second != &type)
                type.Outer = outer->second;
    }

    static TypeKind KindOf(const TypeRecord& record) {
        switch (record.GetKind()) {
            case engine::Kind::Enum: return TypeKind::Enum;
            case engine::Kind::Struct: return TypeKind::Struct;
            case engine::Kind::Interface: return TypeKind::Interface;
            default: return TypeKind::Class;
        }
    }
};
Table& Data() {
    static Table* const table = new Table;
    return *table;
}

std::string Joined(const TypeList& types, std::string (*name)(const HostType&)) {
    std::string text;
    for (const HostType* type : types) text.append(text.empty() ? "" : ", ").append(name(*type));
    return "<" + text + ">";
}
std::string WithoutArity(const std::string& name) { return name.substr(0, name.find('`')); }

const HostType* DelegateTypeOf(const TypeRecord& callback) {
    const engine::Member& invoke = *callback.Find("Invoke");
    TypeList arguments;
    for (const engine::Parameter& parameter : invoke.Parameters()) arguments.push_back(&HostTypeOf(*parameter.type));
    const bool gives = invoke.Type().GetKind() != engine::Kind::Void;
    if (gives) arguments.push_back(&HostTypeOf(invoke.Type()));
    if (arguments.empty()) return FindLibraryType("Action");
    const HostType* const definition = FindLibraryType((gives ? "Func`" : "Action`") + std::to_string(arguments.size()));
    return definition ? Close(*definition, arguments) : nullptr;
}

// What the registry makes without a description. Null: scripts can only pass such a value on.
const HostType* Counterpart(const TypeRecord& record) {
    switch (record.GetKind()) {
        case engine::Kind::List: return &ArrayOf(HostTypeOf(*record.Element()));
        case engine::Kind::Optional: return &NullableOf(HostTypeOf(*record.Element()));
        case engine::Kind::Callback: return DelegateTypeOf(record);
        case engine::Kind::Argument: return &TypeParameter(std::stoul(std::string(record.Name().substr(1))));
        default: break;
    }
    if (!record.Definition()) return nullptr;
    TypeList arguments;
    for (const TypeRecord* argument : record.Arguments()) arguments.push_back(&HostTypeOf(*argument));
    return Close(HostTypeOf(*record.Definition()), arguments);
}

HostMember Mirror(const engine::Member& source, const HostType& owner) {
    HostMember member;
    member.Name = source.Name();
    member.Kind = source.Kind();
    member.Owner = &owner;
    member.Type = &HostTypeOf(source.Type());
    if (member.Type->Kind == TypeKind::Array && owner.Record && owner.Record->Mark<GivesLists>())
        member.Type = Close(*FindLibraryType("List`1"), member.Type->Arguments);
    member.IsStatic = source.IsStatic();
    member.IsPublic = source.IsPublic();
    member.CanWrite = source.CanWrite();
    member.IsExtension = source.IsExtension();
    member.GenericNames.assign(source.ArgumentNames().begin(), source.ArgumentNames().end());
    member.Source = &source;
    for (const engine::Parameter& each : source.Parameters())
        member.Parameters.push_back(
            {std::string(each.name), &HostTypeOf(*each.type), each.byReference, each.isOut, each.isRest, each.byDefault});
    // A static function cannot take TypeArguments, so a generic one has a last parameter for its type.
    if (member.IsStatic && member.GenericNames.size() == 1 && !source.Parameters().empty() &&
        source.Parameters().back().type == &engine::RecordOf<const TypeRecord*>())
        member.Parameters.pop_back();
    return member;
}

TypeList DirectAncestors(const HostType& type) {
    TypeList direct;
    if (type.Library) direct = type.Library->Ancestors(type);
    else if (type.Record) {
        if (type.Record->Base()) direct.push_back(&HostTypeOf(*type.Record->Base()));
        for (const TypeRecord* each : type.Record->Interfaces()) direct.push_back(&HostTypeOf(*each));
    }
    const bool hasBase = !direct.empty() && direct.front()->Kind != TypeKind::Interface;
    if (hasBase || type.Kind == TypeKind::Object || type.Kind == TypeKind::Interface) return direct;
    direct.insert(direct.begin(), FindLibraryType(type.Kind == TypeKind::Enum ? "Enum"
                                                  : type.IsValueType()        ? "ValueType"
                                                                              : "Object"));
    return direct;
}

bool Overrides(const HostMember& nearer, const HostMember& member) {
    return nearer.Owner != member.Owner && nearer.Kind == member.Kind &&
           std::ranges::equal(nearer.Parameters, member.Parameters, {}, &HostParameter::Type, &HostParameter::Type);
}

const HostType& Substitute(const HostType& type, const TypeList& arguments) {
    if (type.Kind == TypeKind::Parameter) return type.Arity < arguments.size() ? *arguments[type.Arity] : type;
    if (!type.IsOpen()) return type;
    TypeList substituted;
    for (const HostType* argument : type.Arguments) substituted.push_back(&Substitute(*argument, arguments));
    const HostType* const closed = Close(*type.Definition, substituted);
    return closed ? *closed : *Builtin().Object;
}

}  // namespace

bool HostType::IsOpen() const { return Kind == TypeKind::Parameter || std::ranges::any_of(Arguments, &HostType::IsOpen); }

bool HostType::IsBelow(const HostType& other) const {
    if (other.Kind == TypeKind::Object) return true;
    if (other.Kind == TypeKind::Nullable) return this == other.Element();
    const bool onlyGives = other.Definition && other.Definition->ShortName == "IEnumerable`1";
    return std::ranges::any_of(Ancestors(), [&](const HostType* above) {
        return above == &other || (onlyGives && above->Definition == other.Definition &&
                                   !above->Arguments[0]->IsValueType() && above->Arguments[0]->Is(*other.Arguments[0]));
    });
}

const HostType::Filled& HostType::Details() const {
    if (filled_) return *filled_;
    auto filled = std::make_unique<Filled>();
    const TypeList direct = DirectAncestors(*this);
    if (!direct.empty() && direct[0]->Kind != TypeKind::Interface) filled->base = direct[0];
    for (const HostType* base = filled->base; base; base = base->Base()) filled->ancestors.push_back(base);
    for (const HostType* each : direct) {
        if (!std::ranges::count(filled->ancestors, each)) filled->ancestors.push_back(each);
        for (const HostType* above : each->Ancestors())
            if (!std::ranges::count(filled->ancestors, above)) filled->ancestors.push_back(above);
    }

    if (Library) Library->Fill(*this, filled->members);
    else if (Record)
        for (const engine::Member& member : Record->Members()) filled->members.push_back(Mirror(member, *this));

    for (const HostMember& member : filled->members) filled->byName[member.Name].push_back(&member);
    for (const HostType* above : filled->ancestors)
        for (const HostMember& member : above->Members()) {
            if (member.Kind == MemberKind::Constructor) continue;
            MemberList& known = filled->byName[member.Name];
            if (std::ranges::none_of(known, [&](const HostMember* nearer) { return Overrides(*nearer, member); }))
                known.push_back(&member);
        }
    return *(filled_ = filled.release());
}

const MemberList& HostType::Named(std::string_view name) const {
    static const MemberList none;
    const auto found = Details().byName.find(name);
    return found == Details().byName.end() ? none : found->second;
}

std::string HostType::DisplayName() const {
    for (const auto& [keyword, name] : kKeywords)
        if (Library && ShortName == name) return std::string(keyword);
    if (!Definition || Kind == TypeKind::Array) return ShortName;
    return WithoutArity(ShortName) + Joined(Arguments, [](const HostType& type) { return type.DisplayName(); });
}

bool HostMember::IsSeen(Look look, const HostType& through) const {
    if (Owner != &through && (Has(look, Look::OwnOnly) || (IsStatic && !Has(look, Look::InheritedStatic)))) return false;
    return Has(look, IsStatic ? Look::Static : Look::OfObject) && Has(look, IsPublic ? Look::Public : Look::NotPublic);
}

bool HostMember::AcceptsOmittedTail(std::size_t count) const {
    return count < Parameters.size() &&
           std::all_of(
               Parameters.begin() + count, Parameters.end(),
               [&](const auto& each) { return each.Default || (each.IsRest && &each == &Parameters.back()); });
}

const HostMember* HostMember::Close(const TypeList& arguments) const {
    if (arguments.empty() || arguments.size() != GenericNames.size()) return nullptr;
    if (Source && !std::ranges::all_of(arguments, &HostType::Record)) return nullptr;
    const auto [entry, isNew] = Data().closedMethods.try_emplace({this, arguments}, *this);
    HostMember& closed = entry->second;
    if (!isNew) return &closed;

    TypeList all = Owner->Arguments;  // those of the class come first
    all.insert(all.end(), arguments.begin(), arguments.end());
    closed.GenericNames.clear();
    closed.TypeArguments = arguments;
    closed.PassedGuard[0] = closed.PassedGuard[1] = 0;
    closed.Type = &Substitute(*Type, all);
    for (HostParameter& parameter : closed.Parameters) parameter.Type = &Substitute(*parameter.Type, all);
    return &closed;
}

const HostType& HostTypeOf(const TypeRecord& record) {
    if (const auto known = Data().byRecord.find(&record); known != Data().byRecord.end()) return *known->second;
    const HostType* type = Counterpart(record);
    if (!type) {
        HostType& opaque = Data().Add(record.ShortName(), TypeKind::Class, record.Module());
        opaque.Record = &record;
        type = &opaque;
    }
    return *(Data().byRecord[&record] = type);
}

const HostMember* HostMemberOf(const engine::Member& member) {
    const auto& members = HostTypeOf(member.Owner()).Members();
    const auto found = std::ranges::find(members, &member, &HostMember::Source);
    return found == members.end() ? nullptr : &*found;
}

const HostType* FindHostType(std::string_view name) {
    const auto found = Data().byName.find(name);
    return found == Data().byName.end() ? nullptr : found->second;
}

const HostType* FindLibraryType(std::string_view name) {
    const auto found = Data().libraryByShortName.find(name);
    return found == Data().libraryByShortName.end() ? nullptr : found->second;
}

const TypeList& AllHostTypes() { return Data().named; }
std::size_t HostTypeCount() { return Data().types.size(); }

const HostType* Close(const HostType& definition, const TypeList& arguments) {
    if (const auto known = Data().closed.find({&definition, arguments}); known != Data().closed.end()) return known->second;
    const auto unfit = [](const HostType* type) { return !type || type->Kind == TypeKind::Void; };
    if (arguments.empty() || arguments.size() != definition.Arity || std::ranges::any_of(arguments, unfit)) return nullptr;

    const bool isArray = definition.Kind == TypeKind::Array;
    const std::string name =
        isArray ? arguments[0]->Name + "[]"
                : WithoutArity(definition.Name) + Joined(arguments, [](const HostType& type) { return type.Name; });
    const TypeRecord* record = nullptr;
    if (!definition.Library && !std::ranges::any_of(arguments, &HostType::IsOpen)) {
        std::vector<const TypeRecord*> records;
        for (const HostType* argument : arguments) records.push_back(argument->Record);
        if (!(record = engine::Close(*definition.Record, records))) return nullptr;
    }

    HostType& closed = Data().Add(name, definition.Kind, definition.Module);
    closed.ShortName = isArray ? arguments[0]->ShortName + "[]" : definition.ShortName;
    closed.Namespace = definition.Namespace;
    closed.IsPublic = definition.IsPublic;
    closed.Outer = definition.Outer;
    closed.Definition = &definition;
    closed.Arguments = arguments;
    closed.Library = definition.Library;
    closed.Record = record;
    return Data().closed[{&definition, arguments}] = &closed;
}

const HostType& ArrayOf(const HostType& element) {
    static const HostType& definition = *FindLibraryType("Array`1");
    return *Close(definition, {element.Kind == TypeKind::Void ? Builtin().Object : &element});
}

const HostType& NullableOf(const HostType& type) {
    const HostType* const closed = type.TakesNull() ? nullptr : Close(*FindLibraryType("Nullable`1"), {&type});
    return closed ? *closed : type;
}

const HostType* ValueTupleTypeOf(std::span<const HostType* const> elements) {
    constexpr std::size_t kMostFlat = 7;
    TypeList arguments(elements.begin(), elements.begin() + std::min(elements.size(), kMostFlat));
    if (elements.size() > kMostFlat) arguments.push_back(ValueTupleTypeOf(elements.subspan(kMostFlat)));
    const HostType* const definition = FindLibraryType("ValueTuple`" + std::to_string(arguments.size()));
    return definition ? Close(*definition, arguments) : nullptr;
}

const HostType& TypeParameter(std::size_t number) {
    TypeList& known = Data().parameters;
    while (known.size() <= number) {
        HostType& type = Data().Add(known.empty() ? "T" : "T" + std::to_string(known.size()), TypeKind::Parameter, "System");
        type.Arity = known.size();
        known.push_back(&type);
    }
    return *known[number];
}

const HostType* KeywordType(std::string_view word) {
    for (const auto& [keyword, name] : kKeywords)
        if (keyword == word) return FindLibraryType(name);
    return nullptr;
}

const HostType* ElementTypeOf(const HostType& type) {
    static const HostType* const sequence = FindLibraryType("IEnumerable`1");
    if (type.Definition == sequence) return type.Arguments[0];
    const auto found = std::ranges::find(type.Ancestors(), sequence, &HostType::Definition);
    return found == type.Ancestors().end() ? nullptr : (*found)->Arguments[0];
}

const BuiltinTypes& Builtin() {
    static const BuiltinTypes types = [] {
        const auto of = FindLibraryType;
        return BuiltinTypes{
            of("Void"),
            of("Object"),
            of("Boolean"),
            of("Char"),
            of("Int32"),
            of("Int64"),
            of("Single"),
            of("Double"),
            of("String"),
            of("Type"),
            of("Exception"),
            of("ScriptRuntimeException"),
            of("ScriptObject"),
            of("LambdaValue"),
            {of("Object"), of("Boolean"), of("Int32"), of("Int64"), of("Single"), of("Double"), nullptr, of("Char")}};
    }();
    return types;
}

std::string_view TypeNameOf(const StackSlot& value) {
    return value.IsNull() ? "null" : std::string_view(TypeOf(value).ShortName);
}

}  // namespace VYRGames::Scripting::VirtualMachine
