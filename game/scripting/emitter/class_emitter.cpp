#include "game/scripting/emitter/class_emitter.h"

#include <algorithm>

#include "game/scripting/emitter/body_emitter.h"
#include "game/scripting/vm/conversions.h"

namespace game::scripting {
namespace {

constexpr std::size_t kMostOverloads = 256;  // each new one is compared with all others

bool IsStatic(const MemberDeclaration& member) { return engine::Has(member.modifiers, Modifiers::Static); }
std::string BackingFieldOf(const PropertyDeclaration& property) { return "__prop_" + property.name; }

const PropertyDeclaration* AsAutoProperty(const MemberDeclaration& member) {
    const auto* const property = member.As<PropertyDeclaration>();
    const auto hasBody = [](const AccessorDeclaration& accessor) { return accessor.body || accessor.expressionBody; };
    return property && std::ranges::none_of(property->accessors, hasBody) ? property : nullptr;
}

}  // namespace

void AddStaticField(ScriptType& type, ScriptField field) {
    if (type.staticFieldValues.size() >= kNone) throw ChunkOverflow("more than 65535 static fields in one class");
    field.isStatic = true;
    field.slot = int(type.staticFieldValues.size());
    type.staticFieldValues.push_back(field.initialValue ? *field.initialValue : DefaultOf(field.declaredType));
    type.AddField(std::move(field));
}

void ClassEmitter::DeclareMembers() {
    isDeclared = true;
    type.baseType = base ? &base->type : nullptr;
    type.instanceFieldCount = base ? base->type.instanceFieldCount : 0;
    for (const MemberDeclaration* member : declaration.members) {
        unit_.place = member->location;
        if (auto* method = member->As<MethodDeclaration>()) {
            DeclareMethod(*method);
        } else if (auto* indexer = member->As<IndexerCarrier>()) {
            for (const MethodDeclaration* accessor : indexer->methods) DeclareMethod(*accessor);
        } else if (auto* property = member->As<PropertyDeclaration>()) {
            DeclareProperty(*property);
        } else if (auto* constructor = member->As<ConstructorDeclaration>()) {
            ScriptMethod& method = NewMethod(constructor->name, constructor->parameters, nullptr, Modifiers::None);
            type.constructors.push_back(&method);
            bodies_.push_back({method, nullptr, nullptr, constructor});
        } else if (!member->As<FieldDeclaration>()) {
            unit_.Report(
                "VYR0211", member->location,
                "A type cannot be declared inside the class '" + type.name +
                    "'. In a mode or mod script the whole file is already one class: declare its fields and methods "
                    "directly, without a class around them.");
        }
    }
    for (const MemberDeclaration* member : declaration.members)
        if (auto* fields = member->As<FieldDeclaration>())
            for (const VariableDeclarator& field : fields->declarators)
                DeclareField(field.name, *fields->declaredType, field.initializer, *fields, &field);
    DeclareFieldInitializer();
}

void ClassEmitter::CompileMembers() {
    for (const Body& body : bodies_) {
        BodyEmitter emitter(unit_, &type, body.method.isStatic);
        body.method.body = body.constructor ? &emitter.CompileConstructor(body.method, *body.constructor)
                                            : &emitter.CompileBody(body.method, body.block, body.value);
    }
}

ScriptMethod& ClassEmitter::NewMethod(std::string name, const std::vector<Parameter>& parameters, const TypeRef* returns,
                                      Modifiers modifiers) {
    const auto overloads = type.methods.find(name);
    if (overloads != type.methods.end() && overloads->second.size() >= kMostOverloads)
        throw ChunkOverflow(fmt::format("more than {} overloads of one method", kMostOverloads));
    ScriptMethod& method = unit_.output.methods.emplace_back(std::move(name));
    method.returnType = unit_.resolver.ResolveTypeRef(returns);
    method.isStatic = engine::Has(modifiers, Modifiers::Static);
    method.isAbstract = engine::Has(modifiers, Modifiers::Abstract);
    method.isVirtual = engine::Has(modifiers, Modifiers::Virtual) || method.isAbstract;
    method.isOverride = engine::Has(modifiers, Modifiers::Override);
    for (const Parameter& parameter : parameters) {
        const HostType* const type = unit_.resolver.ResolveTypeRef(parameter.type);
        method.parameters.push_back({parameter.name, type, ConstantOf(parameter.defaultValue, type), parameter.modifier});
        if (parameter.defaultValue && !method.parameters.back().defaultValue)
            unit_.Report("VYR0130", parameter.location,
                         "default parameter value for '" + parameter.name + "' must be a constant");
    }
    return method;
}

void ClassEmitter::DeclareMethod(const MethodDeclaration& declaration) {
    ScriptMethod& method =
        NewMethod(declaration.name, declaration.parameters, declaration.returnType, declaration.modifiers);
    type.AddMethod(method);
    if (!method.isAbstract) bodies_.push_back({method, declaration.body, declaration.expressionBody});
}

void ClassEmitter::DeclareProperty(const PropertyDeclaration& property) {
    const Builder make{unit_.arena, property.location};
    const Expression* const field = AsAutoProperty(property) ? make.Name(BackingFieldOf(property)) : nullptr;
    if (field) DeclareField(BackingFieldOf(property), *property.declaredType, property.initializer, property, nullptr);

    const Modifiers modifiers = property.modifiers & Modifiers::Static;
    const Parameter value{ParameterModifier::None, property.declaredType, "value", nullptr, property.location};
    for (const AccessorDeclaration& accessor : property.accessors) {
        const bool sets = accessor.kind == AccessorKind::Set;
        ScriptMethod& method = sets ? NewMethod("set_" + property.name, {value}, nullptr, modifiers)
                                    : NewMethod("get_" + property.name, {}, property.declaredType, modifiers);
        type.AddMethod(method);
        if (!field) bodies_.push_back({method, accessor.body, accessor.expressionBody});
        else if (sets) bodies_.push_back({method, make.Block({make.Assign(field, make.Name("value"))}), nullptr});
        else bodies_.push_back({method, nullptr, field});
    }
}

// Only `static` decides where it lies: a const without it is a field of each object.
void ClassEmitter::DeclareField(const std::string& name, const TypeRef& declared, const Expression* initializer,
                                const MemberDeclaration& member, const VariableDeclarator* declarator) {
    const bool isOpen = std::ranges::count(type.typeParameters, declared.ToString());
    const HostType* const type = isOpen ? nullptr : unit_.resolver.ResolveTypeRef(&declared);
    ScriptField field{.name = name, .declaredType = type, .initialValue = ConstantOf(initializer, type)};
    if (isOpen) field.openTypeParameterName = declared.ToString();
    if (!IsStatic(member)) {
        field.slot = this->type.instanceFieldCount++;
        return this->type.AddField(std::move(field));
    }
    if (initializer && !field.initialValue && declarator)
        unit_.Report("VYR0131", declarator->location, "static field initializer for '" + name + "' must be a constant");
    else if (initializer && !field.initialValue)
        unit_.Report("VYR0132", member.location,
                     "static property initializer for '" + member.As<PropertyDeclaration>()->name + "' must be a constant");
    AddStaticField(this->type, std::move(field));
}

// Makes a method for the initializers that are no constants, in the order in which they are written.
void ClassEmitter::DeclareFieldInitializer() {
    Nodes<Statement> assignments;
    const auto add = [&](const std::string& name, const Expression* value, const SourceLocation& at) {
        const Builder make{unit_.arena, at};
        if (value && !TryEvaluateConstant(*value)) assignments.push_back(make.Assign(make.Name(name), value));
    };
    for (const MemberDeclaration* member : declaration.members) {
        if (IsStatic(*member)) continue;
        if (auto* property = AsAutoProperty(*member))
            add(BackingFieldOf(*property), property->initializer, property->location);
        if (auto* fields = member->As<FieldDeclaration>())
            for (const VariableDeclarator& field : fields->declarators) add(field.name, field.initializer, field.location);
    }
    if (assignments.empty()) return;
    ScriptMethod& method = NewMethod("<init>", {}, nullptr, Modifiers::None);
    type.fieldInitializer = &method;
    bodies_.push_back({method, Builder{unit_.arena, declaration.location}.Block(std::move(assignments)), nullptr});
}

std::optional<StackSlot> ClassEmitter::ConstantOf(const Expression* value, const HostType* type) const {
    std::optional<StackSlot> constant = value ? TryEvaluateConstant(*value) : std::nullopt;
    if (constant && type) ConvertArgument(*constant, *type);
    return constant;
}

}  // namespace game::scripting
