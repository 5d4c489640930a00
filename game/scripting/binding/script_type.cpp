#include "game/scripting/binding/script_type.h"

#include <algorithm>
#include <climits>

#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/host_member_cache.h"

namespace game::scripting {
namespace {

uint64_t nextId = uint64_t(1) << 32;

const ScriptMethod* ByCount(const ScriptType::Overloads& methods, std::size_t count) {
    for (const ScriptMethod* method : methods)
        if (method->parameters.size() == count) return method;
    for (const ScriptMethod* method : methods)
        if (method->AcceptsByDefaults(count)) return method;
    return nullptr;
}

// Negative: it does not convert.
int ConversionScore(const StackSlot& value, const HostType* wanted) {
    if (!wanted) return 1;
    if (value.IsNull()) return wanted->TakesNull() ? 50 : -1;
    const HostType& given = TypeOf(value);
    if (&given == wanted) return 100;
    if (given.Is(*wanted)) return 60;
    if ((given.kind == TypeKind::Char && wanted->IsNumeric()) || (wanted->kind == TypeKind::Char && given.IsNumeric()))
        return 20;
    return HostMemberCache::NumericConversionScore(given, *wanted);
}

int Score(const ScriptMethod& method, std::span<const StackSlot> arguments) {
    int sum = 0;
    for (std::size_t i = 0; i < arguments.size(); i++) {
        const HostType* const wanted = method.parameters[i].declaredType;
        const int score = ConversionScore(arguments[i], wanted);
        if (score < 0) return INT_MIN;
        sum += score + (wanted ? HostMemberCache::TruncationPenalty(TypeOf(arguments[i]), *wanted) : 0);
    }
    return sum;
}

// If the arguments fit no candidate, the first one is chosen.
const ScriptMethod* Choose(const ScriptType::Overloads& methods, std::span<const StackSlot> arguments) {
    Budget::Work(methods.size() * (4 + arguments.size() * 4));
    for (const bool exact : {true, false}) {
        const ScriptMethod* best = nullptr;
        int bestScore = INT_MIN;
        for (const ScriptMethod* method : methods) {
            if (exact ? method->parameters.size() != arguments.size() : !method->AcceptsByDefaults(arguments.size()))
                continue;
            if (const int score = Score(*method, arguments); !best || score > bestScore) best = method, bestScore = score;
        }
        if (best) return best;
    }
    return nullptr;
}

}  // namespace

bool ScriptMethod::AcceptsByDefaults(std::size_t count) const {
    return count < parameters.size() &&
           std::all_of(
               parameters.begin() + count, parameters.end(), [](const auto& each) { return each.defaultValue.has_value(); });
}

bool ScriptMethod::HasSameParameterTypes(const ScriptMethod& other) const {
    return std::ranges::equal(parameters, other.parameters, {}, &ScriptMethodParameter::declaredType,
                              &ScriptMethodParameter::declaredType);
}

ScriptType::ScriptType(std::string name, Program& owner) : name(std::move(name)), id(nextId++), owner(owner) {}

void ScriptType::AddField(ScriptField field) { fields.insert_or_assign(field.name, field); }

void ScriptType::AddMethod(const ScriptMethod& method) {
    Overloads& overloads = methods[method.name];
    const auto same = std::ranges::find_if(overloads, [&](auto* other) { return other->HasSameParameterTypes(method); });
    if (same == overloads.end()) overloads.push_back(&method);
    else *same = &method;
}

const ScriptMethod* ScriptType::FindMethod(std::string_view name, std::size_t count) const {
    const auto found = methods.find(name);
    return found == methods.end() ? nullptr : ByCount(found->second, count);
}

const ScriptMethod* ScriptType::FindMethodRecursive(std::string_view name, std::size_t count) const {
    const ScriptMethod* const own = FindMethod(name, count);
    return own || !baseType ? own : baseType->FindMethodRecursive(name, count);
}

const ScriptMethod* ScriptType::FindConstructor(std::size_t count) const { return ByCount(constructors, count); }

ScriptType::Overloads ScriptType::MethodsRecursive(std::string_view name) const {
    Overloads all;
    for (const ScriptType* type = this; type; type = type->baseType) {
        const auto found = type->methods.find(name);
        if (found == type->methods.end()) continue;
        const std::size_t nearer = all.size();
        for (const ScriptMethod* method : found->second) {
            Budget::Work(nearer);
            if (std::none_of(all.begin(), all.begin() + nearer,
                             [&](auto* each) { return each->HasSameParameterTypes(*method); }))
                all.push_back(method);
        }
    }
    return all;
}

const ScriptMethod* ScriptType::FindMethodRecursiveOverload(std::string_view name, std::span<const StackSlot> arguments,
                                                            Among among) const {
    Overloads candidates = MethodsRecursive(name);
    if (among == Among::Static) std::erase_if(candidates, [](const ScriptMethod* method) { return !method->isStatic; });
    return Choose(candidates, arguments);
}

const ScriptMethod* ScriptType::FindConstructorOverload(std::span<const StackSlot> arguments) const {
    return Choose(constructors, arguments);
}

const ScriptField* ScriptType::FindFieldRecursive(std::string_view name) const {
    if (const auto own = fields.find(name); own != fields.end()) return &own->second;
    return baseType ? baseType->FindFieldRecursive(name) : nullptr;
}

const ScriptType* ScriptType::FindStaticFieldOwner(std::string_view name) const {
    if (const auto own = fields.find(name); own != fields.end() && own->second.isStatic)
        return openGenericDefinition ? openGenericDefinition : this;
    return baseType ? baseType->FindStaticFieldOwner(name) : nullptr;
}

const ScriptType* ScriptType::GetOrMakeGeneric(const TypeList& arguments) const {
    if (typeParameters.empty()) return this;
    if (arguments.size() != typeParameters.size()) return nullptr;
    std::unique_ptr<ScriptType>& closed = closed_[arguments];
    if (closed) return closed.get();

    closed = std::make_unique<ScriptType>(name, owner);
    closed->fields = fields;
    for (auto& [name, field] : closed->fields)
        if (const auto open = std::ranges::find(typeParameters, std::exchange(field.openTypeParameterName, ""));
            open != typeParameters.end())
            field.declaredType = arguments[std::size_t(open - typeParameters.begin())];
    closed->methods = methods;
    closed->constructors = constructors;
    closed->baseType = baseType;
    closed->instanceFieldCount = instanceFieldCount;
    closed->isAbstract = isAbstract;
    closed->fieldInitializer = fieldInitializer;
    closed->typeArguments = arguments;
    closed->openGenericDefinition = this;
    return closed.get();
}

}  // namespace game::scripting
