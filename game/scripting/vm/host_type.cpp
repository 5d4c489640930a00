#include "game/scripting/vm/host_type.h"

#include <algorithm>

#include "engine/types/generic.h"
#include "game/scripting/embedding/marks.h"
#include "game/scripting/library/library.h"

namespace game::scripting {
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
        type.id = uint32_t(types.size());
        type.name = name;
        type.kind = kind;
        type.module = module;
        type.shortName = name.substr(name.find_last_of(".+") + 1);
        if (name.contains('.')) type.nameSpace = name.substr(0, name.rfind('.'));
        return type;
    }

    Table() {
        for (const LibraryType& declared : Library()) {
            HostType& type = Add(declared.FullName(), declared.kind, declared.Module());
            type.library = &declared;
            type.arity = declared.TypeParameters().size();
            byName[type.name] = libraryByShortName[type.shortName] = &type;
            named.push_back(&type);
        }
        engine::Types::Start();
        for (const TypeRecord* record : engine::Types::All()) {
            // Plain kinds, such as numbers, are there already
            HostType* type = byName.contains(record->Name()) ? byName[record->Name()] : nullptr;
            if (!type) {
                type = &Add(record->Name(), KindOf(*record), record->Module());
                type->isPublic = record->IsPublic();
                type->arity = record->ArgumentNames().size();
                byName[type->name] = type;
                named.push_back(type);
            }
            type->record = record;
            byRecord[record] = type;
        }
        for (HostType& type : types)
            if (const auto outer = byName.find(std::string_view(type.name).substr(0, type.name.rfind('+')));
                outer != byName.end() && outer->second != &type)
                type.outer = outer->second;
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
        case engine::Kind::Argument: return &TypeParameterAt(std::stoul(std::string(record.Name().substr(1))));
        default: break;
    }
    if (!record.Definition()) return nullptr;
    TypeList arguments;
    for (const TypeRecord* argument : record.Arguments()) arguments.push_back(&HostTypeOf(*argument));
    return Close(HostTypeOf(*record.Definition()), arguments);
}

HostMember Mirror(const engine::Member& source, const HostType& owner) {
    HostMember member;
    member.name = source.Name();
    member.kind = source.Kind();
    member.owner = &owner;
    member.type = &HostTypeOf(source.Type());
    if (member.type->kind == TypeKind::Array && owner.record && owner.record->Mark<GivesLists>())
        member.type = Close(*FindLibraryType("List`1"), member.type->arguments);
    member.isStatic = source.IsStatic();
    member.isPublic = source.IsPublic();
    member.canWrite = source.CanWrite();
    member.isExtension = source.IsExtension();
    member.genericNames.assign(source.ArgumentNames().begin(), source.ArgumentNames().end());
    member.source = &source;
    for (const engine::Parameter& each : source.Parameters())
        member.parameters.push_back(
            {std::string(each.name), &HostTypeOf(*each.type), each.byReference, each.isOut, each.isRest, each.byDefault});
    // A static function cannot take TypeArguments, so a generic one has a last parameter for its type.
    if (member.isStatic && member.genericNames.size() == 1 && !source.Parameters().empty() &&
        source.Parameters().back().type == &engine::RecordOf<const TypeRecord*>())
        member.parameters.pop_back();
    return member;
}

TypeList DirectAncestors(const HostType& type) {
    TypeList direct;
    if (type.library) direct = type.library->Ancestors(type);
    else if (type.record) {
        if (type.record->Base()) direct.push_back(&HostTypeOf(*type.record->Base()));
        for (const TypeRecord* each : type.record->Interfaces()) direct.push_back(&HostTypeOf(*each));
    }
    const bool hasBase = !direct.empty() && direct.front()->kind != TypeKind::Interface;
    if (hasBase || type.kind == TypeKind::Object || type.kind == TypeKind::Interface) return direct;
    direct.insert(direct.begin(), FindLibraryType(type.kind == TypeKind::Enum ? "Enum"
                                                  : type.IsValueType()        ? "ValueType"
                                                                              : "Object"));
    return direct;
}

bool Overrides(const HostMember& nearer, const HostMember& member) {
    return nearer.owner != member.owner && nearer.kind == member.kind &&
           std::ranges::equal(nearer.parameters, member.parameters, {}, &HostParameter::type, &HostParameter::type);
}

const HostType& Substitute(const HostType& type, const TypeList& arguments) {
    if (type.kind == TypeKind::Parameter) return type.arity < arguments.size() ? *arguments[type.arity] : type;
    if (!type.IsOpen()) return type;
    TypeList substituted;
    for (const HostType* argument : type.arguments) substituted.push_back(&Substitute(*argument, arguments));
    const HostType* const closed = Close(*type.definition, substituted);
    return closed ? *closed : *Builtin().object;
}

}  // namespace

bool HostType::IsOpen() const { return kind == TypeKind::Parameter || std::ranges::any_of(arguments, &HostType::IsOpen); }

bool HostType::IsBelow(const HostType& other) const {
    if (other.kind == TypeKind::Object) return true;
    if (other.kind == TypeKind::Nullable) return this == other.Element();
    const bool onlyGives = other.definition && other.definition->shortName == "IEnumerable`1";
    return std::ranges::any_of(Ancestors(), [&](const HostType* above) {
        return above == &other || (onlyGives && above->definition == other.definition &&
                                   !above->arguments[0]->IsValueType() && above->arguments[0]->Is(*other.arguments[0]));
    });
}

const HostType::Filled& HostType::Details() const {
    if (filled_) return *filled_;
    auto filled = std::make_unique<Filled>();
    const TypeList direct = DirectAncestors(*this);
    if (!direct.empty() && direct[0]->kind != TypeKind::Interface) filled->base = direct[0];
    for (const HostType* base = filled->base; base; base = base->Base()) filled->ancestors.push_back(base);
    for (const HostType* each : direct) {
        if (!std::ranges::count(filled->ancestors, each)) filled->ancestors.push_back(each);
        for (const HostType* above : each->Ancestors())
            if (!std::ranges::count(filled->ancestors, above)) filled->ancestors.push_back(above);
    }

    if (library) library->Fill(*this, filled->members);
    else if (record)
        for (const engine::Member& member : record->Members()) filled->members.push_back(Mirror(member, *this));

    for (const HostMember& member : filled->members) filled->byName[member.name].push_back(&member);
    for (const HostType* above : filled->ancestors)
        for (const HostMember& member : above->Members()) {
            if (member.kind == MemberKind::Constructor) continue;
            MemberList& known = filled->byName[member.name];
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
        if (library && shortName == name) return std::string(keyword);
    if (!definition || kind == TypeKind::Array) return shortName;
    return WithoutArity(shortName) + Joined(arguments, [](const HostType& type) { return type.DisplayName(); });
}

bool HostMember::IsSeen(Look look, const HostType& through) const {
    if (owner != &through && (Has(look, Look::OwnOnly) || (isStatic && !Has(look, Look::InheritedStatic)))) return false;
    return Has(look, isStatic ? Look::Static : Look::OfObject) && Has(look, isPublic ? Look::Public : Look::NotPublic);
}

bool HostMember::AcceptsOmittedTail(std::size_t count) const {
    return count < parameters.size() &&
           std::all_of(
               parameters.begin() + count, parameters.end(),
               [&](const auto& each) { return each.byDefault || (each.isRest && &each == &parameters.back()); });
}

const HostMember* HostMember::Close(const TypeList& arguments) const {
    if (arguments.empty() || arguments.size() != genericNames.size()) return nullptr;
    if (source && !std::ranges::all_of(arguments, &HostType::record)) return nullptr;
    const auto [entry, isNew] = Data().closedMethods.try_emplace({this, arguments}, *this);
    HostMember& closed = entry->second;
    if (!isNew) return &closed;

    TypeList all = owner->arguments;  // the type arguments of the class come first
    all.insert(all.end(), arguments.begin(), arguments.end());
    closed.genericNames.clear();
    closed.typeArguments = arguments;
    closed.passedGuard[0] = closed.passedGuard[1] = 0;
    closed.type = &Substitute(*type, all);
    for (HostParameter& parameter : closed.parameters) parameter.type = &Substitute(*parameter.type, all);
    return &closed;
}

const HostType& HostTypeOf(const TypeRecord& record) {
    if (const auto known = Data().byRecord.find(&record); known != Data().byRecord.end()) return *known->second;
    const HostType* type = Counterpart(record);
    if (!type) {
        HostType& opaque = Data().Add(record.ShortName(), TypeKind::Class, record.Module());
        opaque.record = &record;
        type = &opaque;
    }
    return *(Data().byRecord[&record] = type);
}

const HostMember* HostMemberOf(const engine::Member& member) {
    const auto& members = HostTypeOf(member.Owner()).Members();
    const auto found = std::ranges::find(members, &member, &HostMember::source);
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

const HostType* Close(const HostType& definition, const TypeList& arguments) {
    if (const auto known = Data().closed.find({&definition, arguments}); known != Data().closed.end()) return known->second;
    const auto unfit = [](const HostType* type) { return !type || type->kind == TypeKind::Void; };
    if (arguments.empty() || arguments.size() != definition.arity || std::ranges::any_of(arguments, unfit)) return nullptr;

    const bool isArray = definition.kind == TypeKind::Array;
    const std::string name =
        isArray ? arguments[0]->name + "[]"
                : WithoutArity(definition.name) + Joined(arguments, [](const HostType& type) { return type.name; });
    const TypeRecord* record = nullptr;
    if (!definition.library && !std::ranges::any_of(arguments, &HostType::IsOpen)) {
        std::vector<const TypeRecord*> records;
        for (const HostType* argument : arguments) records.push_back(argument->record);
        if (!(record = engine::Close(*definition.record, records))) return nullptr;
    }

    HostType& closed = Data().Add(name, definition.kind, definition.module);
    closed.shortName = isArray ? arguments[0]->shortName + "[]" : definition.shortName;
    closed.nameSpace = definition.nameSpace;
    closed.isPublic = definition.isPublic;
    closed.outer = definition.outer;
    closed.definition = &definition;
    closed.arguments = arguments;
    closed.library = definition.library;
    closed.record = record;
    return Data().closed[{&definition, arguments}] = &closed;
}

const HostType& ArrayOf(const HostType& element) {
    static const HostType& definition = *FindLibraryType("Array`1");
    return *Close(definition, {element.kind == TypeKind::Void ? Builtin().object : &element});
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

const HostType& TypeParameterAt(std::size_t number) {
    TypeList& known = Data().parameters;
    while (known.size() <= number) {
        HostType& type = Data().Add(known.empty() ? "T" : "T" + std::to_string(known.size()), TypeKind::Parameter, "System");
        type.arity = known.size();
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
    if (type.definition == sequence) return type.arguments[0];
    const auto found = std::ranges::find(type.Ancestors(), sequence, &HostType::definition);
    return found == type.Ancestors().end() ? nullptr : (*found)->arguments[0];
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
    return value.IsNull() ? "null" : std::string_view(TypeOf(value).shortName);
}

}  // namespace game::scripting
