#include "game/scripting/binding/member_diagnostics.h"
#include "game/scripting/emitter/body_emitter.h"

namespace VYRGames::Scripting::Emit {

using enum OpCode;

namespace {

template <class T> std::span<const T> AllOf(const std::optional<std::vector<T>>& items) {
    return items ? std::span<const T>(*items) : std::span<const T>();
}

}  // namespace

void BodyEmitter::EmitNew(const NewExpression& creation) {
    const auto* const named = creation.TargetType->As<NamedTypeRef>();
    const ScriptType* const own = named ? ScriptTypeNamed(named->Parts) : nullptr;
    if (own ? EmitNewScriptObject(*own, creation) : EmitNewHostObject(creation))
        EmitInitializers(creation.Location, AllOf(creation.ObjectInitializers), AllOf(creation.CollectionInitializers));
}

bool BodyEmitter::EmitNewScriptObject(const ScriptType& declared, const NewExpression& creation) {
    TypeList typeArguments;
    for (const TypeRef* argument : creation.TargetType->As<NamedTypeRef>()->TypeArguments) {
        const HostType* const type = resolver_.ResolveTypeRef(argument);
        typeArguments.push_back(type ? type : Builtin().Object);
    }
    if (!typeArguments.empty()) unit_.Spend(declared.Fields.size() + declared.Methods.size());
    const ScriptType* const closed = declared.GetOrMakeGeneric(typeArguments);
    const std::size_t count = creation.Arguments.size();
    if (count && !declared.Constructors.empty() && !declared.FindConstructor(count)) {
        FailValue(creation.Location,
                  fmt::format("No constructor on script type {} taking {} argument(s)", declared.Name, count));
        return false;
    }
    EmitArguments(creation.Arguments);
    Op(NewScriptObject, Const(closed ? closed : &declared), Count(count));
    return true;
}

bool BodyEmitter::EmitNewHostObject(const NewExpression& creation) {
    const HostType* const type = resolver_.ResolveTypeRef(creation.TargetType);
    const std::size_t count = creation.Arguments.size();
    if (!type) {
        FailValue(creation.Location, fmt::format("Cannot resolve type '{}'{}", creation.TargetType->ToString(),
                                                 TypeRefNoteSuffix(*creation.TargetType)));
        return false;
    }
    if (TryEmitHostStaticCall(*type, ".ctor", creation.Arguments, {})) return true;
    if (type->IsValueType() && !count) return Op(NewDefault, Const(type)), true;
    FailValue(creation.Location, resolver_.Policy
                                     ? fmt::format("No constructor on {} taking {} argument(s).", type->Name, count)
                                     : MemberDiagnostics::NoConstructor(*type, count));
    return false;
}

// On the object that is on the stack, and stays there.
void BodyEmitter::EmitInitializers(const SourceLocation& at, std::span<const ObjectInitializerMember> members,
                                   std::span<const CollectionInitializerElement> elements) {
    if (members.empty() && elements.empty()) return;
    const Expression* const object = StoreInHiddenLocal("__init_", at);
    for (const ObjectInitializerMember& member : members) {
        const Builder make{unit_.Arena, member.Location};
        EmitStatement(*make.Assign(make.Member(object, member.Name), member.Value));
    }
    for (const CollectionInitializerElement& element : elements)
        EmitEffect(*Builder{unit_.Arena, element.Location}.Call(object, "Add", element.Arguments));
    EmitExpression(*object);
}

void BodyEmitter::EmitArrayCreation(const ArrayCreationExpression& creation) {
    const HostType* const element = resolver_.ResolveTypeRef(creation.ElementType);
    if (!element)
        return FailValue(creation.Location,
                         fmt::format("Cannot resolve array element type '{}'", creation.ElementType->ToString()));
    const std::span items = AllOf(creation.Initializer);
    if (creation.SizeExpression) EmitExpression(*creation.SizeExpression);
    else Op(PushI64, int64_t(items.size()));
    Op(NewArray, Const(element));

    const uint16_t cache = NewCache();  // arrays need none
    for (int64_t index = 0; const Expression* item : items) {
        Op(Dup);
        Op(PushI64, index++);
        EmitExpression(*item);
        Op(IndexSet, cache, Count(1));
        Op(Pop);
    }
}

// From the eighth on, the elements are a tuple of their own.
void BodyEmitter::EmitTuple(std::span<const Expression* const> elements, const HostType& type) {
    const std::size_t flat = std::min<std::size_t>(elements.size(), 7);
    for (const Expression* element : elements.first(flat)) EmitExpression(*element);
    if (elements.size() > flat) EmitTuple(elements.subspan(flat), *type.Arguments.back());
    Op(NewInstance, Const(type.Constructors().front()), Count(type.Arguments.size()));
}

void BodyEmitter::EmitAnonymousObject(const AnonymousObjectCreationExpression& creation) {
    std::string shape;
    for (const ObjectInitializerMember& member : creation.Members) shape += member.Name + ",";
    const ScriptType*& known = unit_.AnonymousTypes[shape];
    if (!known) {
        ScriptType& type = unit_.AddType("__Anon_" + std::to_string(unit_.AnonymousTypes.size() - 1));
        for (const ObjectInitializerMember& member : creation.Members)
            type.AddField({member.Name, Builtin().Object, type.InstanceFieldCount++});
        known = &type;
    }
    Op(NewScriptObject, Const(known), Count(0));
    EmitInitializers(creation.Location, creation.Members, {});
}

}  // namespace VYRGames::Scripting::Emit
