#include "game/scripting/binding/member_diagnostics.h"
#include "game/scripting/emitter/body_emitter.h"

namespace game::scripting {

using enum OpCode;

namespace {

template <class T> std::span<const T> AllOf(const std::optional<std::vector<T>>& items) {
    return items ? std::span<const T>(*items) : std::span<const T>();
}

}  // namespace

void BodyEmitter::EmitNew(const NewExpression& creation) {
    const auto* const named = creation.targetType->As<NamedTypeRef>();
    const ScriptType* const own = named ? ScriptTypeNamed(named->parts) : nullptr;
    if (own ? EmitNewScriptObject(*own, creation) : EmitNewHostObject(creation))
        EmitInitializers(creation.location, AllOf(creation.objectInitializers), AllOf(creation.collectionInitializers));
}

bool BodyEmitter::EmitNewScriptObject(const ScriptType& declared, const NewExpression& creation) {
    TypeList typeArguments;
    for (const TypeRef* argument : creation.targetType->As<NamedTypeRef>()->typeArguments) {
        const HostType* const type = resolver_.ResolveTypeRef(argument);
        typeArguments.push_back(type ? type : Builtin().object);
    }
    if (!typeArguments.empty()) unit_.Spend(declared.fields.size() + declared.methods.size());
    const ScriptType* const closed = declared.GetOrMakeGeneric(typeArguments);
    const std::size_t count = creation.arguments.size();
    if (count && !declared.constructors.empty() && !declared.FindConstructor(count)) {
        FailValue(creation.location,
                  fmt::format("No constructor on script type {} taking {} argument(s)", declared.name, count));
        return false;
    }
    EmitArguments(creation.arguments);
    Op(NewScriptObject, Const(closed ? closed : &declared), Count(count));
    return true;
}

bool BodyEmitter::EmitNewHostObject(const NewExpression& creation) {
    const HostType* const type = resolver_.ResolveTypeRef(creation.targetType);
    const std::size_t count = creation.arguments.size();
    if (!type) {
        FailValue(creation.location, fmt::format("Cannot resolve type '{}'{}", creation.targetType->ToString(),
                                                 TypeRefNoteSuffix(*creation.targetType)));
        return false;
    }
    if (TryEmitHostStaticCall(*type, ".ctor", creation.arguments, {})) return true;
    if (type->IsValueType() && !count) return Op(NewDefault, Const(type)), true;
    FailValue(creation.location, resolver_.policy
                                     ? fmt::format("No constructor on {} taking {} argument(s).", type->name, count)
                                     : MemberDiagnostics::NoConstructor(*type, count));
    return false;
}

// Fills the object on the top of the stack, which stays there.
void BodyEmitter::EmitInitializers(const SourceLocation& at, std::span<const ObjectInitializerMember> members,
                                   std::span<const CollectionInitializerElement> elements) {
    if (members.empty() && elements.empty()) return;
    const Expression* const object = StoreInHiddenLocal("__init_", at);
    for (const ObjectInitializerMember& member : members) {
        const Builder make{unit_.arena, member.location};
        EmitStatement(*make.Assign(make.Member(object, member.name), member.value));
    }
    for (const CollectionInitializerElement& element : elements)
        EmitEffect(*Builder{unit_.arena, element.location}.Call(object, "Add", element.arguments));
    EmitExpression(*object);
}

void BodyEmitter::EmitArrayCreation(const ArrayCreationExpression& creation) {
    const HostType* const element = resolver_.ResolveTypeRef(creation.elementType);
    if (!element)
        return FailValue(creation.location,
                         fmt::format("Cannot resolve array element type '{}'", creation.elementType->ToString()));
    const std::span items = AllOf(creation.initializer);
    if (creation.sizeExpression) EmitExpression(*creation.sizeExpression);
    else Op(PushI64, int64_t(items.size()));
    Op(NewArray, Const(element));

    const uint16_t cache = NewCache();  // the instruction needs a cache, though arrays never use it
    for (int64_t index = 0; const Expression* item : items) {
        Op(Dup);
        Op(PushI64, index++);
        EmitExpression(*item);
        Op(IndexSet, cache, Count(1));
        Op(Pop);
    }
}

// A tuple has seven elements. All further ones are in a tuple of their own, which is its last part.
void BodyEmitter::EmitTuple(std::span<const Expression* const> elements, const HostType& type) {
    const std::size_t flat = std::min<std::size_t>(elements.size(), 7);
    for (const Expression* element : elements.first(flat)) EmitExpression(*element);
    if (elements.size() > flat) EmitTuple(elements.subspan(flat), *type.arguments.back());
    Op(NewInstance, Const(type.Constructors().front()), Count(type.arguments.size()));
}

void BodyEmitter::EmitAnonymousObject(const AnonymousObjectCreationExpression& creation) {
    std::string shape;
    for (const ObjectInitializerMember& member : creation.members) shape += member.name + ",";
    const ScriptType*& known = unit_.anonymousTypes[shape];
    if (!known) {
        ScriptType& type = unit_.AddType("__Anon_" + std::to_string(unit_.anonymousTypes.size() - 1));
        for (const ObjectInitializerMember& member : creation.members)
            type.AddField({member.name, Builtin().object, type.instanceFieldCount++});
        known = &type;
    }
    Op(NewScriptObject, Const(known), Count(0));
    EmitInitializers(creation.location, creation.members, {});
}

}  // namespace game::scripting
