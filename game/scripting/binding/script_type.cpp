#include "game/scripting/binding/script_type.h"

#include <algorithm>
#include <climits>

#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/host_member_cache.h"

namespace VYRGames::Scripting::Binding {
namespace {

uint64_t nextId = uint64_t(1) << 32;

const ScriptMethod* ByCount(const ScriptType::Overloads& methods, std::size_t count) {
    for (const ScriptMethod* method : methods)
        if (method->Parameters.size() == count) return method;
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
    if ((given.Kind == TypeKind::Char && wanted->IsNumeric()) || (wanted->Kind == TypeKind::Char && given.IsNumeric()))
        return 20;
    return HostMemberCache::NumericConversionScore(given, *wanted);
}

int Score(const ScriptMethod& method, std::span<const StackSlot> arguments) {
    int sum = 0;
    for (std::size_t i = 0; i < arguments.size(); i++) {
        const HostType* const wanted = method.Parameters[i].DeclaredType;
        const int score = ConversionScore(arguments[i], wanted);
        if (score < 0) return INT_MIN;
        sum += score + (wanted ? HostMemberCache::TruncationPenalty(TypeOf(arguments[i]), *wanted) : 0);
    }
    return sum;
}

// The first candidate stands in if the arguments fit none.
const ScriptMethod* Choose(const ScriptType::Overloads& methods, std::span<const StackSlot> arguments) {
    Budget::Work(methods.size() * (4 + arguments.size() * 4));
    for (const bool exact : {true, false}) {
        const ScriptMethod* best = nullptr;
        int bestScore = INT_MIN;
        for (const ScriptMethod* method : methods) {
            if (exact ? method->Parameters.size() != arguments.size() : !method->AcceptsByDefaults(arguments.size()))
                continue;
            if (const int score = Score(*method, arguments); !best || score > bestScore) best = method, bestScore = score;
        }
        if (best) return best;
    }
    return nullptr;
}

}  // namespace

bool ScriptMethod::AcceptsByDefaults(std::size_t count) const {
    return count < Parameters.size() &&
           std::all_of(
               Parameters.begin() + count, Parameters.end(), [](const auto& each) { return each.DefaultValue.has_value(); });
}

bool ScriptMethod::HasSameParameterTypes(const ScriptMethod& other) const {
    return std::ranges::equal(Parameters, other.Parameters, {}, &ScriptMethodParameter::DeclaredType,
                              &ScriptMethodParameter::DeclaredType);
}

ScriptType::ScriptType(std::string name, Program& owner) : Name(std::move(name)), Id(nextId++), Owner(owner) {}

void ScriptType::AddField(ScriptField field) { Fields.insert_or_assign(field.Name, field); }

void ScriptType::AddMethod(const ScriptMethod& method) {
    Overloads& overloads = Methods[method.Name];
    const auto same = std::ranges::find_if(overloads, [&](auto* other) { return other->HasSameParameterTypes(method); });
    if (same == overloads.end()) overloads.push_back(&method);
    else *same = &method;
}

const ScriptMethod* ScriptType::FindMethod(std::string_view name, std::size_t count) const {
    const auto found = Methods.find(name);
    return found == Methods.end() ? nullptr : ByCount(found->second, count);
}

const ScriptMethod* ScriptType::FindMethodRecursive(std::string_view name, std::size_t count) const {
    const ScriptMethod* const own = FindMethod(name, count);
    return own || !BaseType ? own : BaseType->FindMethodRecursive(name, count);
}

const ScriptMethod* ScriptType::FindConstructor(std::size_t count) const { return ByCount(Constructors, count); }

ScriptType::Overloads ScriptType::MethodsRecursive(std::string_view name) const {
    Overloads all;
    for (const ScriptType* type = this; type; type = type->BaseType) {
        const auto found = type->Methods.find(name);
        if (found == type->Methods.end()) continue;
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
    if (among == Among::Static) std::erase_if(candidates, [](const ScriptMethod* method) { return !method->IsStatic; });
    return Choose(candidates, arguments);
}

const ScriptMethod* ScriptType::FindConstructorOverload(std::span<const StackSlot> arguments) const {
    return Choose(Constructors, arguments);
}

const ScriptField* ScriptType::FindFieldRecursive(std::string_view name) const {
    if (const auto own = Fields.find(name); own != Fields.end()) return &own->second;
    return BaseType ? BaseType->FindFieldRecursive(name) : nullptr;
}

const ScriptType* ScriptType::FindStaticFieldOwner(std::string_view name) const {
    if (const auto own = Fields.find(name); own != Fields.end() && own->second.IsStatic)
        return OpenGenericDefinition ? OpenGenericDefinition : this;
    return BaseType ? BaseType->FindStaticFieldOwner(name) : nullptr;
}

const ScriptType* ScriptType::GetOrMakeGeneric(const TypeList& arguments) const {
    if (TypeParameters.empty()) return this;
    if (arguments.size() != TypeParameters.size()) return nullptr;
    std::unique_ptr<ScriptType>& closed = closed_[arguments];
    if (closed) return closed.get();

    closed = std::make_unique<ScriptType>(Name, Owner);
    closed->Fields = Fields;
    for (auto& [name, field] : closed->Fields)
        if (const auto open = std::ranges::find(TypeParameters, std::exchange(field.OpenTypeParameterName, ""));
            open != TypeParameters.end())
            field.DeclaredType = arguments[std::size_t(open - TypeParameters.begin())];
    closed->Methods = Methods;
    closed->Constructors = Constructors;
    closed->BaseType = BaseType;
    closed->InstanceFieldCount = InstanceFieldCount;
    closed->IsAbstract = IsAbstract;
    closed->FieldInitializer = FieldInitializer;
    closed->TypeArguments = arguments;
    closed->OpenGenericDefinition = this;
    return closed.get();
}

}  // namespace VYRGames::Scripting::Binding
