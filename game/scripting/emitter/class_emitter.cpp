#include "game/scripting/emitter/class_emitter.h"

#include <algorithm>

#include "game/scripting/emitter/body_emitter.h"
#include "game/scripting/vm/conversions.h"

namespace VYRGames::Scripting::Emit {
namespace {

constexpr std::size_t kMostOverloads = 256;  // each new one is compared with all others

bool IsStatic(const MemberDeclaration& member) { return engine::Has(member.Modifiers, Modifiers::Static); }
std::string BackingFieldOf(const PropertyDeclaration& property) { return "__prop_" + property.Name; }

const PropertyDeclaration* AsAutoProperty(const MemberDeclaration& member) {
    const auto* const property = member.As<PropertyDeclaration>();
    const auto hasBody = [](const AccessorDeclaration& accessor) { return accessor.Body || accessor.ExpressionBody; };
    return property && std::ranges::none_of(property->Accessors, hasBody) ? property : nullptr;
}

}  // namespace

void AddStaticField(ScriptType& type, ScriptField field) {
    if (type.StaticFieldValues.size() >= kNone) throw ChunkOverflow("more than 65535 static fields in one class");
    field.IsStatic = true;
    field.Slot = int(type.StaticFieldValues.size());
    type.StaticFieldValues.push_back(field.InitialValue ? *field.InitialValue : DefaultOf(field.DeclaredType));
    type.AddField(std::move(field));
}

void ClassEmitter::DeclareMembers() {
    IsDeclared = true;
    Type.BaseType = Base ? &Base->Type : nullptr;
    Type.InstanceFieldCount = Base ? Base->Type.InstanceFieldCount : 0;
    for (const MemberDeclaration* member : Declaration.Members) {
        unit_.Place = member->Location;
        if (auto* method = member->As<MethodDeclaration>()) {
            DeclareMethod(*method);
        } else if (auto* indexer = member->As<IndexerCarrier>()) {
            for (const MethodDeclaration* accessor : indexer->Methods) DeclareMethod(*accessor);
        } else if (auto* property = member->As<PropertyDeclaration>()) {
            DeclareProperty(*property);
        } else if (auto* constructor = member->As<ConstructorDeclaration>()) {
            ScriptMethod& method = NewMethod(constructor->Name, constructor->Parameters, nullptr, Modifiers::None);
            Type.Constructors.push_back(&method);
            bodies_.push_back({method, nullptr, nullptr, constructor});
        } else if (!member->As<FieldDeclaration>()) {
            unit_.Report(
                "VYR0211", member->Location,
                "A type cannot be declared inside the class '" + Type.Name +
                    "'. In a mode or mod script the whole file is already one class: declare its fields and methods "
                    "directly, without a class around them.");
        }
    }
    for (const MemberDeclaration* member : Declaration.Members)
        if (auto* fields = member->As<FieldDeclaration>())
            for (const VariableDeclarator& field : fields->Declarators)
                DeclareField(field.Name, *fields->DeclaredType, field.Initializer, *fields, &field);
    DeclareFieldInitializer();
}

void ClassEmitter::CompileMembers() {
    for (const Body& body : bodies_) {
        BodyEmitter emitter(unit_, &Type, body.method.IsStatic);
        body.method.Body = body.constructor ? &emitter.CompileConstructor(body.method, *body.constructor)
                                            : &emitter.CompileBody(body.method, body.block, body.value);
    }
}

ScriptMethod& ClassEmitter::NewMethod(std::string name, const std::vector<Parameter>& parameters, const TypeRef* returns,
                                      Modifiers modifiers) {
    const auto overloads = Type.Methods.find(name);
    if (overloads != Type.Methods.end() && overloads->second.size() >= kMostOverloads)
        throw ChunkOverflow(fmt::format("more than {} overloads of one method", kMostOverloads));
    ScriptMethod& method = unit_.Output.Methods.emplace_back(std::move(name));
    method.ReturnType = unit_.Resolver.ResolveTypeRef(returns);
    method.IsStatic = engine::Has(modifiers, Modifiers::Static);
    method.IsAbstract = engine::Has(modifiers, Modifiers::Abstract);
    method.IsVirtual = engine::Has(modifiers, Modifiers::Virtual) || method.IsAbstract;
    method.IsOverride = engine::Has(modifiers, Modifiers::Override);
    for (const Parameter& parameter : parameters) {
        const HostType* const type = unit_.Resolver.ResolveTypeRef(parameter.Type);
        method.Parameters.push_back({parameter.Name, type, ConstantOf(parameter.DefaultValue, type), parameter.Modifier});
        if (parameter.DefaultValue && !method.Parameters.back().DefaultValue)
            unit_.Report("VYR0130", parameter.Location,
                         "default parameter value for '" + parameter.Name + "' must be a constant");
    }
    return method;
}

void ClassEmitter::DeclareMethod(const MethodDeclaration& declaration) {
    ScriptMethod& method =
        NewMethod(declaration.Name, declaration.Parameters, declaration.ReturnType, declaration.Modifiers);
    Type.AddMethod(method);
    if (!method.IsAbstract) bodies_.push_back({method, declaration.Body, declaration.ExpressionBody});
}

void ClassEmitter::DeclareProperty(const PropertyDeclaration& property) {
    const Builder make{unit_.Arena, property.Location};
    const Expression* const field = AsAutoProperty(property) ? make.Name(BackingFieldOf(property)) : nullptr;
    if (field) DeclareField(BackingFieldOf(property), *property.DeclaredType, property.Initializer, property, nullptr);

    const Modifiers modifiers = property.Modifiers & Modifiers::Static;
    const Parameter value{ParameterModifier::None, property.DeclaredType, "value", nullptr, property.Location};
    for (const AccessorDeclaration& accessor : property.Accessors) {
        const bool sets = accessor.Kind == AccessorKind::Set;
        ScriptMethod& method = sets ? NewMethod("set_" + property.Name, {value}, nullptr, modifiers)
                                    : NewMethod("get_" + property.Name, {}, property.DeclaredType, modifiers);
        Type.AddMethod(method);
        if (!field) bodies_.push_back({method, accessor.Body, accessor.ExpressionBody});
        else if (sets) bodies_.push_back({method, make.Block({make.Assign(field, make.Name("value"))}), nullptr});
        else bodies_.push_back({method, nullptr, field});
    }
}

// Only `static` decides where it lies: a const without it is a field of each object.
void ClassEmitter::DeclareField(const std::string& name, const TypeRef& declared, const Expression* initializer,
                                const MemberDeclaration& member, const VariableDeclarator* declarator) {
    const bool isOpen = std::ranges::count(Type.TypeParameters, declared.ToString());
    const HostType* const type = isOpen ? nullptr : unit_.Resolver.ResolveTypeRef(&declared);
    ScriptField field{.Name = name, .DeclaredType = type, .InitialValue = ConstantOf(initializer, type)};
    if (isOpen) field.OpenTypeParameterName = declared.ToString();
    if (!IsStatic(member)) {
        field.Slot = Type.InstanceFieldCount++;
        return Type.AddField(std::move(field));
    }
    if (initializer && !field.InitialValue && declarator)
        unit_.Report("VYR0131", declarator->Location, "static field initializer for '" + name + "' must be a constant");
    else if (initializer && !field.InitialValue)
        unit_.Report("VYR0132", member.Location,
                     "static property initializer for '" + member.As<PropertyDeclaration>()->Name + "' must be a constant");
    AddStaticField(Type, std::move(field));
}

// For the initializers that are no constants, in the order in which they are written.
void ClassEmitter::DeclareFieldInitializer() {
    Nodes<Statement> assignments;
    const auto add = [&](const std::string& name, const Expression* value, const SourceLocation& at) {
        const Builder make{unit_.Arena, at};
        if (value && !TryEvaluateConstant(*value)) assignments.push_back(make.Assign(make.Name(name), value));
    };
    for (const MemberDeclaration* member : Declaration.Members) {
        if (IsStatic(*member)) continue;
        if (auto* property = AsAutoProperty(*member))
            add(BackingFieldOf(*property), property->Initializer, property->Location);
        if (auto* fields = member->As<FieldDeclaration>())
            for (const VariableDeclarator& field : fields->Declarators) add(field.Name, field.Initializer, field.Location);
    }
    if (assignments.empty()) return;
    ScriptMethod& method = NewMethod("<init>", {}, nullptr, Modifiers::None);
    Type.FieldInitializer = &method;
    bodies_.push_back({method, Builder{unit_.Arena, Declaration.Location}.Block(std::move(assignments)), nullptr});
}

std::optional<StackSlot> ClassEmitter::ConstantOf(const Expression* value, const HostType* type) const {
    std::optional<StackSlot> constant = value ? TryEvaluateConstant(*value) : std::nullopt;
    if (constant && type) ConvertArgument(*constant, *type);
    return constant;
}

}  // namespace VYRGames::Scripting::Emit
