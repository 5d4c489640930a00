#include <fmt/ranges.h>

#include "game/scripting/binding/member_diagnostics.h"
#include "game/scripting/emitter/body_emitter.h"
#include "game/scripting/vm/host_member_cache.h"

namespace game::scripting {

using enum OpCode;

namespace {

constexpr const char* kReceiver = "__this0";  // the field in which a state machine keeps the author's `this`

}  // namespace

void BodyEmitter::EmitIdentifier(const IdentifierExpression& identifier) {
    const std::string& name = identifier.name;
    if (const std::optional<uint16_t> slot = TryGetLocal(name)) Op(LoadLocal, *slot);
    else if (const ClassMember member = FindClassMember(name, false); member.kind)
        EmitClassMember(member, name, identifier.location);
    else if (unit_.globalNames.contains(name)) Op(LoadGlobal, NameOf(name));
    else if (!TryEmitMethodAsLambda(identifier, name)) FailValue(identifier.location, UndefinedNameMessage(name));
}

void BodyEmitter::EmitMemberAccess(const MemberAccessExpression& access) {
    const std::string& name = access.memberName;
    const NameChain chain = TypeNameChainOf(*access.target);
    if (const ScriptType* own = ScriptTypeNamed(chain)) {
        if (const ClassMember member = FindMemberOf(*own, name, false, false); member.kind)
            return EmitClassMember(member, name, access.location);
        return FailValue(access.location, fmt::format("No static field or property '{}' on {}.", name, own->name));
    }
    if (const HostType* type = resolver_.ResolveType(chain)) {
        if (const HostMember* member = FindStaticMember(*type, name, false)) Op(LoadStaticMember, Const(member));
        else FailValue(access.location, MissingStaticMemberMessage(*type, name));
        return;
    }
    if (ReportUnavailableType(chain, access.location)) return;
    if (const HostType* type = PolicyHidesMembers(*access.target, name, false))
        return FailValue(access.location,
                         fmt::format("No field or property '{}' on {}.{}", name, type->name, MemberNoteSuffix(*type, name)));

    WarnOfSlip(*access.target, name, access.location);

    // The lowering has put `__this0` before a name that stood alone.
    const auto* const receiver = access.target->As<IdentifierExpression>();
    if (receiver && receiver->name == kReceiver && IsInStateMachine() && TryEmitMethodAsLambda(access, name)) return;
    EmitReceiver(access);
    Op(LoadMemberDynamic, NameOf(name), NewCache());
}

// If the receiver is null, ?. skips the rest of the chain, and null is its value.
void BodyEmitter::EmitReceiver(const MemberAccessExpression& access) {
    EmitLink(*access.target);
    if (!access.isNullConditional) return;
    Op(Dup);
    Op(PushNull);
    Op(Eq);
    nullExits_.push_back(JumpForward(JumpIfTrue));
}

void BodyEmitter::EmitThis(const SourceLocation& at) {
    if (const std::optional<uint16_t> slot = TryGetLocal("this")) Op(LoadLocal, *slot);
    else if (currentType_) FailValue(at, "'this' is not available in a static member");
    else FailValue(at, "'this' is only valid inside a script class method or constructor body");
}

void BodyEmitter::EmitInstanceOf(const ScriptType& owner, const SourceLocation& at) {
    EmitThis(at);
    if (&owner != currentType_) Op(LoadMemberDynamic, NameOf(kReceiver), NewCache());
}

void BodyEmitter::EmitClassMember(const ClassMember& member, const std::string& name, const SourceLocation& at) {
    if (member.kind == ClassMember::StaticField) Op(LoadScriptStaticField, Const(member.type), uint16_t(member.field->slot));
    else if (member.kind == ClassMember::StaticProperty)
        Op(CallScriptStatic, Const(member.type), NameOf("get_" + name), NewCache(), Count(0));
    else EmitInstanceOf(*member.type, at), Op(LoadMemberDynamic, NameOf(name), NewCache());
}

// Only works for methods without overloads, since the lambda needs a definite number of parameters.
bool BodyEmitter::TryEmitMethodAsLambda(const Expression& method, const std::string& name) {
    const ScriptType* type = WrittenIn();
    while (type && !type->methods.contains(name)) type = type->baseType;
    if (!type || type->methods.at(name).size() != 1) return false;
    const ScriptMethod& meant = *type->methods.at(name).front();

    const Builder make{unit_.arena, method.location};
    auto* const call = make.Make<InvocationExpression>(&method);
    auto* const lambda = make.Make<LambdaExpression>(std::vector<LambdaParameter>{}, call);
    for (std::size_t i = 0; i < meant.parameters.size(); i++) {
        lambda->parameters.push_back({fmt::format("<arg{}>", i), nullptr, method.location});
        call->arguments.push_back(make.Name(lambda->parameters.back().name));
    }
    if (!meant.isStatic && !HasInstance()) return false;
    EmitLambda(*lambda, {}, &meant);
    return true;
}

// ---- Members of the script's classes

const ScriptType* BodyEmitter::WrittenIn() const {
    return IsInStateMachine() ? unit_.movedFrom.at(currentType_) : currentType_;
}
bool BodyEmitter::HasInstance() const {
    return IsInStateMachine() ? WrittenIn() && currentType_->fields.contains(kReceiver) : !isStatic_;
}

BodyEmitter::ClassMember BodyEmitter::FindClassMember(const std::string& name, bool write) const {
    if (const ScriptField* local = IsInStateMachine() ? currentType_->FindFieldRecursive(name) : nullptr)
        return {ClassMember::Instance, currentType_, local};
    return WrittenIn() ? FindMemberOf(*WrittenIn(), name, write, HasInstance()) : ClassMember();
}

BodyEmitter::ClassMember BodyEmitter::FindMemberOf(const ScriptType& type, const std::string& name, bool write,
                                                   bool hasInstance) {
    if (const ScriptType* owner = type.FindStaticFieldOwner(name))
        return {ClassMember::StaticField, owner, &owner->fields.at(name)};
    const ScriptMethod* const accessor = type.FindMethodRecursive((write ? "set_" : "get_") + name, write);
    if (accessor && accessor->isStatic) return {ClassMember::StaticProperty, &type};
    const ScriptField* const field = type.FindFieldRecursive(name);
    return hasInstance && (field || accessor) ? ClassMember{ClassMember::Instance, &type, field} : ClassMember();
}

// ---- Texts for error messages

std::string BodyEmitter::UndefinedNameMessage(const std::string& name) {
    if (WrittenIn() && !WrittenIn()->MethodsRecursive(name).empty())
        return fmt::format(
            "'{0}' is a method and cannot be passed as a value. Pass a lambda that calls it, e.g. x => {0}(x)", name);
    const std::string undefined = "Undefined identifier '" + name + "'";
    if (const std::string note = TypeNoteSuffix({&name, 1}); !note.empty()) return undefined + "." + note;
    const std::string closest = ClosestName(name);
    return closest.empty() ? undefined : undefined + " — did you mean '" + closest + "'?";
}

std::string BodyEmitter::ClosestName(const std::string& name) {
    std::string best;
    std::size_t bound = std::min<std::size_t>(3, name.size() / 4 + 1) + 1;
    const auto offer = [&](const std::string& other) {
        if (const std::size_t distance = BoundedEditDistance(name, other, bound); distance && distance < bound)
            best = other, bound = distance;
    };
    for (const LocalScope* scope = scope_; scope; scope = scope->parent)
        for (const auto& [other, slot] : scope->names) offer(other);
    for (const ScriptType* type : {currentType_, WrittenIn()}) {
        if (!type) continue;
        for (const auto& [other, field] : type->fields) offer(other);
        for (const auto& [other, overloads] : type->methods) offer(other);
    }
    for (const std::string& other : resolver_.GetCandidateTypeNames()) offer(other);
    for (const char* const other : {"true", "false", "null"}) offer(other);
    return best;
}

// Reports a type that scripts can't use, if the policy has a note about it. Any other unknown name fails later, as a value.
bool BodyEmitter::ReportUnavailableType(const NameChain& chain, const SourceLocation& at) {
    if (chain.empty() || resolver_.ResolveScriptType(chain[0]) || unit_.globalNames.contains(chain[0])) return false;
    for (std::size_t known = 1; known < chain.size(); known++)  // the rest are members of that type
        if (resolver_.ResolveType(std::span(chain).first(known))) return false;
    const std::string note = TypeNoteSuffix(chain);
    if (!note.empty()) FailValue(at, "'" + Dotted(chain) + "' is not available to scripts." + note);
    return !note.empty();
}

std::string BodyEmitter::MissingStaticMemberMessage(const HostType& type, const std::string& name) const {
    if (!resolver_.policy) return MemberDiagnostics::NoStaticMember(type, name);
    const std::string suffix = StaticMemberSuffix(type, name);
    return fmt::format("No static field or property '{}' on {}{}{}", name, type.name, suffix.starts_with('.') ? "" : ".",
                       suffix);
}

// Ends an error message: with a note about this member, or else with the members that the type has.
std::string BodyEmitter::StaticMemberSuffix(const HostType& type, const std::string& name) const {
    if (std::string note = MemberNoteSuffix(type, name); !note.empty()) return note;
    const HostType* const serving = TryGetRedirect(&type, name).value_or(&type);
    return OfferedMembers(resolver_.policy, serving ? *serving : type, name, true);
}

// Ends an error message: with the arguments that methods of this name take.
std::string BodyEmitter::StaticMethodSuffix(const HostType& type, const std::string& name) const {
    const HostType* const serving = TryGetRedirect(&type, name).value_or(&type);
    std::string takes;
    for (const HostMember* method :
         HostMemberCache::GetMethods(serving ? *serving : type, name, HostMemberCache::PublicStatic)) {
        if (!FilterByPolicy(method, false)) continue;
        std::vector<std::string> parameters;
        for (const HostParameter& each : method->parameters)
            parameters.push_back((each.isOut ? "out " : "") + each.type->DisplayName() + " " + each.name);
        takes += fmt::format("{}{}({})", takes.empty() ? " It is " : " or ", name, fmt::join(parameters, ", "));
    }
    return takes.empty() ? StaticMemberSuffix(type, name) : takes;
}

std::string BodyEmitter::MemberNoteSuffix(const HostType& type, const std::string& name) const {
    for (const HostType* each = &type; each && resolver_.policy; each = each->Base())
        if (const std::string* note = resolver_.policy->NoteFor(each->name + "." + name)) return " " + *note;
    return {};
}

std::string BodyEmitter::TypeNoteSuffix(std::span<const std::string> chain) const {
    const std::string* const note = resolver_.PolicyNoteOf(chain);
    return note ? " " + *note : "";
}

std::string BodyEmitter::TypeRefNoteSuffix(const TypeRef& type) const {
    return type.As<NamedTypeRef>() ? TypeNoteSuffix(type.As<NamedTypeRef>()->parts) : "";
}

}  // namespace game::scripting
