#include <algorithm>

#include "game/scripting/binding/member_diagnostics.h"
#include "game/scripting/emitter/body_emitter.h"
#include "game/scripting/vm/host_member_cache.h"

// A host method is bound here when its type and the choice among its overloads are settled, else by name while it runs.
namespace game::scripting {

using enum OpCode;

namespace {

bool IsByRef(const Expression* argument) { return argument->As<RefArgumentExpression>(); }

}  // namespace

void BodyEmitter::EmitInvocation(const InvocationExpression& call) {
    if (auto* access = call.target->As<MemberAccessExpression>()) return EmitMemberCall(call, *access);
    if (auto* name = call.target->As<IdentifierExpression>();
        name && !IsLocal(name->name) && TryEmitBareCall(call, name->name))
        return;
    EmitLink(*call.target);
    for (const Expression* argument : call.arguments) EmitExpression(*argument);
    Op(CallValue, Count(call.arguments.size()));
}

void BodyEmitter::EmitMemberCall(const InvocationExpression& call, const MemberAccessExpression& access) {
    const std::string& name = access.memberName;
    const std::size_t count = call.arguments.size();
    if (auto* base = access.target->As<BaseExpression>()) return EmitBaseCall(call, *base, name);
    const NameChain chain = TypeNameChainOf(*access.target);
    const auto noStaticMethod = [&](const std::string& type) {
        return fmt::format("No static method '{}' on {} with {} argument(s).", name, type, count);
    };
    if (const ScriptType* own = ScriptTypeNamed(chain)) {
        const auto takes = [&](const ScriptMethod* method) {
            return method->isStatic && (method->parameters.size() == count || method->AcceptsByDefaults(count));
        };
        if (std::ranges::any_of(own->MethodsRecursive(name), takes)) return EmitScriptStaticCall(*own, name, call.arguments);
        return FailValue(call.location, noStaticMethod(own->name));
    }

    const std::optional<TypeList> typeArguments = ResolveTypeArguments(call);
    if (!typeArguments) return;
    if (const HostType* type = resolver_.ResolveType(chain)) {
        const HostType* const serving = TryGetRedirect(type, name).value_or(type);
        if (serving && TryEmitHostStaticCall(*serving, name, call.arguments, *typeArguments)) return;
        if (!resolver_.policy) return FailValue(call.location, MemberDiagnostics::NoStaticMethod(*type, name, count));
        std::string message = noStaticMethod(type->name);
        const std::string advice = StaticMethodSuffix(*type, name);
        if (advice.starts_with('.')) message.pop_back();
        return FailValue(call.location, message + advice);
    }
    if (!ReportUnavailableType(chain, call.location)) EmitInstanceCall(call, access, *typeArguments);
}

void BodyEmitter::EmitBaseCall(const InvocationExpression& call, const BaseExpression& base, const std::string& name) {
    const ScriptType* const owner = WrittenIn();
    if (!owner || !owner->baseType) return FailValue(call.location, "'base' is only valid inside a class with a base class");
    if (base.receiver) EmitExpression(*base.receiver);
    else EmitInstanceOf(*owner, call.location);
    const uint8_t count = EmitArguments(call.arguments);
    Op(CallScriptBase, Const(owner->baseType), NameOf(name), count);
    EmitRefArgumentCopies(call.arguments);
}

void BodyEmitter::EmitInstanceCall(const InvocationExpression& call, const MemberAccessExpression& access,
                                   const TypeList& typeArguments) {
    const std::string& name = access.memberName;
    const bool redirected = resolver_.policy && TryGetRedirect(StaticTypeOf(*access.target), name);
    if (const HostType* type = redirected ? nullptr : PolicyHidesMembers(*access.target, name, false))
        return FailValue(call.location, fmt::format("No method '{}' on {} with {} argument(s).{}", name, type->name,
                                                    call.arguments.size(), MemberNoteSuffix(*type, name)));

    if (redirected) WarnOfCallOnObject(*access.target, name, call.location);
    else WarnOfSlip(*access.target, name, call.location, &call);

    // Calls on numbers aren't bound here, since their width is only settled at run time, nor calls on objects, which may be
    // of the script's own classes.
    const HostType* const known = access.target->resolvedType;
    const HostMember* bound = nullptr;
    if (known && !known->IsPrimitive() && known != Builtin().object && !redirected && typeArguments.empty() &&
        std::ranges::none_of(call.arguments, IsByRef)) {
        const MemberList candidates = HostMemberCache::GetMethods(*known, name, HostMemberCache::PublicInstance);
        if (!NeedsRunTimeOverloadChoice(candidates, call.arguments)) bound = ChooseMethod(candidates, call.arguments, {});
    }
    EmitReceiver(access);
    const uint8_t count = EmitArguments(call.arguments);
    if (bound) Op(CallInstanceStatic, Const(bound), count);
    else if (typeArguments.empty()) Op(CallInstanceDynamic, NameOf(name), NewCache(), count);
    else Op(CallInstanceDynamicGeneric, NameOf(name), Const(typeArguments), NewCache(), count);
    EmitRefArgumentCopies(call.arguments);
}

// A method of the class, a top-level function, or one that the policy lets scripts call as if they had inherited it.
bool BodyEmitter::TryEmitBareCall(const InvocationExpression& call, const std::string& name) {
    if (IsInStateMachine() && currentType_->fields.contains(name)) return false;
    if (const ScriptType* owner = WrittenIn()) {
        const ScriptType::Overloads overloads = owner->MethodsRecursive(name);
        unit_.Spend(overloads.size() / 8);
        const std::ptrdiff_t statics = std::ranges::count(overloads, true, &ScriptMethod::isStatic);
        if (HasInstance() && statics < std::ssize(overloads)) {  // the object's own class chooses, among both kinds
            EmitInstanceOf(*owner, call.location);
            const uint8_t count = EmitArguments(call.arguments);
            Op(CallInstanceDynamic, NameOf(name), NewCache(), count);
            return EmitRefArgumentCopies(call.arguments), true;
        }
        if (statics) return EmitScriptStaticCall(*owner, name, call.arguments), true;
    }
    if (const ScriptType* functions = unit_.output.topLevelType; functions && functions->methods.contains(name))
        return EmitScriptStaticCall(*functions, name, call.arguments), true;

    const bool mayInherit = resolver_.policy && !FindClassMember(name, false).kind;
    const HostType* const serving = mayInherit ? resolver_.policy->InheritedRedirectTarget(name) : nullptr;
    if (!serving) return false;
    if (const auto types = ResolveTypeArguments(call);
        types && !TryEmitHostStaticCall(*serving, name, call.arguments, *types))
        FailValue(call.location, fmt::format("No method '{}' with {} argument(s).", name, call.arguments.size()));
    return true;
}

void BodyEmitter::EmitScriptStaticCall(const ScriptType& type, const std::string& name, const Nodes<Expression>& arguments) {
    const uint8_t count = EmitArguments(arguments);
    Op(CallScriptStatic, Const(&type), NameOf(name), NewCache(), count);
    EmitRefArgumentCopies(arguments);
}

bool BodyEmitter::TryEmitHostStaticCall(const HostType& type, const std::string& name, const Nodes<Expression>& arguments,
                                        const TypeList& typeArguments) {
    const MemberList candidates = HostMemberCache::GetMethods(type, name, HostMemberCache::PublicStatic);
    const HostMember* const method = FilterByPolicy(ChooseMethod(candidates, arguments, typeArguments), false);
    if (!method) return false;
    const uint8_t count = EmitArguments(arguments);
    if (typeArguments.empty() && std::ranges::none_of(arguments, IsByRef) &&
        NeedsRunTimeOverloadChoice(candidates, arguments))
        Op(CallStaticDynamic, Const(&type), NameOf(name), NewCache(), count);
    else Op(method->kind == MemberKind::Constructor ? NewInstance : CallStatic, Const(method), count);
    EmitRefArgumentCopies(arguments);
    return true;
}

std::optional<TypeList> BodyEmitter::ResolveTypeArguments(const InvocationExpression& call) {
    TypeList types;
    for (const TypeRef* argument : call.typeArguments) {
        if (types.emplace_back(resolver_.ResolveTypeRef(argument))) continue;
        FailValue(call.location,
                  fmt::format("Cannot resolve type argument '{}'{}", argument->ToString(), TypeRefNoteSuffix(*argument)));
        return {};
    }
    return types;
}

uint8_t BodyEmitter::EmitArguments(const Nodes<Expression>& arguments) {
    for (const Expression* argument : arguments) {
        const auto* const reference = argument->As<RefArgumentExpression>();
        if (reference && reference->isOut) Op(PushNull);
        else EmitExpression(reference ? *reference->inner : *argument);
    }
    return Count(arguments.size());
}

// The locals of a state machine have become its fields: their new values go by way of a slot.
void BodyEmitter::EmitRefArgumentCopies(const Nodes<Expression>& arguments) {
    Bindings fields;
    for (std::size_t i = 0; i < arguments.size(); i++) {
        const auto* const reference = arguments[i]->As<RefArgumentExpression>();
        if (!reference) continue;
        const auto* const name = reference->inner->As<IdentifierExpression>();
        if (!name) {
            ReportError(reference->location, "ref/out argument must be a local variable");
        } else if (const std::optional<uint16_t> slot = TryGetLocal(name->name)) {
            CheckCapturedWrite(*name, *slot);
            Op(CopyRefArg, Count(i), *slot);
        } else if (IsInStateMachine() && currentType_->fields.contains(name->name)) {
            Op(CopyRefArg, Count(i), fields.emplace_back(name->name, NewSlot()).second);
        } else {
            ReportError(reference->location, "ref/out argument '" + name->name + "' is not a local in scope");
        }
    }
    for (const auto& [name, slot] : fields) {
        EmitThis(unit_.place);
        Op(LoadLocal, slot);
        Op(StoreMemberDynamic, NameOf(name), NewCache());
        Op(Pop);
    }
}

}  // namespace game::scripting
