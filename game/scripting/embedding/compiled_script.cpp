#include "game/scripting/embedding/compiled_script.h"

#include "engine/core/error.h"
#include "engine/types/shared.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/vm.h"

namespace game {

using namespace scripting;
using engine::Value;

namespace {

engine::List<StackSlot> SlotsOf(const ScriptArguments& values) {
    engine::List<StackSlot> slots;
    for (const Value& value : values) slots.push_back(FromValue(value));
    return slots;
}

ScriptObject& ObjectIn(const std::shared_ptr<ScriptValue>& held) { return *held->slot.As<ScriptObject>(); }

Program& ProgramIn(const std::shared_ptr<ScriptValue>& held) {
    if (!held) throw engine::InvalidOperation("This script exposes no type table (it failed to compile).");
    return *held->slot.As<Program>();
}

// Makes a List of an array if the field is declared as one, since the engine's lists arrive as arrays.
StackSlot ForField(const Value& given, const ScriptField& field) {
    StackSlot value = FromValue(given);
    const auto* const array = value.As<ListCell>();
    const HostType* const declared = field.declaredType;
    if (!array || !given.Type()->AsList() || !declared || declared->definition != FindLibraryType("List`1")) return value;
    const auto list = Make<ListCell>(*declared);
    for (const StackSlot& item : array->items) list->items.push_back(Stored(item, list->Element()));
    return list;
}

}  // namespace

const std::string& ScriptInstance::TypeName() const { return ObjectIn(object_).classOf->name; }
Value ScriptInstance::Raw() const { return engine::ValueOf(object_); }

Value ScriptInstance::Call(std::string_view name, const ScriptArguments& arguments) const {
    const std::optional<ScriptMethodRef> method = FindMethod(name, arguments.size());
    return method ? Call(*method, arguments) : Value();
}

Value ScriptInstance::Get(std::string_view name) const {
    const std::optional<ScriptFieldRef> field = FindField(name);
    return field ? Get(*field) : Value();
}

void ScriptInstance::Set(std::string_view name, const Value& value) const {
    if (const std::optional<ScriptFieldRef> field = FindField(name)) Set(*field, value);
}

std::optional<ScriptMethodRef> ScriptInstance::FindMethod(std::string_view name, std::size_t argumentCount) const {
    const ScriptMethod* const method = ObjectIn(object_).classOf->FindMethodRecursive(name, argumentCount);
    return method ? std::optional(ScriptMethodRef(object_, *method)) : std::nullopt;
}

std::optional<ScriptFieldRef> ScriptInstance::FindField(std::string_view name) const {
    const ScriptField* const field = ObjectIn(object_).classOf->FindFieldRecursive(name);
    return field ? std::optional(ScriptFieldRef(object_, *field)) : std::nullopt;
}

Value ScriptInstance::Call(const ScriptMethodRef& method, const ScriptArguments& arguments) const {
    if (method.owner_ != object_) throw engine::ArgumentError("The method was looked up on another instance.", "method");
    const ScriptLock lock;
    engine::List<StackSlot> slots = SlotsOf(arguments);
    return ToValue(VM::RunScriptMethod(*method.member_, StackSlot(object_->slot), slots));
}

Value ScriptInstance::Get(const ScriptFieldRef& field) const {
    if (field.owner_ != object_) throw engine::ArgumentError("The field was looked up on another instance.", "field");
    const ScriptLock lock;
    return ToValue(ObjectIn(object_).ValueOf(*field.member_));
}

void ScriptInstance::Set(const ScriptFieldRef& field, const Value& value) const {
    if (field.owner_ != object_) throw engine::ArgumentError("The field was looked up on another instance.", "field");
    const ScriptLock lock;
    ObjectIn(object_).ValueOf(*field.member_) = ForField(value, *field.member_);
}

std::vector<std::string> CompiledScript::DeclaredTypes() const {
    return program_ ? ProgramIn(program_).declaredTypes : std::vector<std::string>();
}

Value CompiledScript::Evaluate(const ScriptHost& host) const {
    if (!program_) throw engine::InvalidOperation("Script did not compile successfully.");
    const ScriptLock lock;
    const StackSlot kept = program_->slot;
    return ToValue(VM::Execute(*ProgramIn(program_).topLevel, host));
}

// Field initializers and constructors share one budget.
ScriptInstance CompiledScript::CreateInstance(std::string_view typeName, const ScriptArguments& arguments) const {
    Program& program = ProgramIn(program_);
    const auto type = program.typesByName.find(typeName);
    if (type == program.typesByName.end())
        throw engine::ArgumentError("No script class named '" + std::string(typeName) + "' in this script.", "typeName");
    const ScriptLock lock;
    engine::List<StackSlot> slots = SlotsOf(arguments);
    const VM::Entry entry(program);
    return ScriptInstance(std::make_shared<ScriptValue>(VM::Instantiate(*type->second, slots)));
}

Value CompiledScript::Invoke(std::string_view functionName, const ScriptArguments& arguments) const {
    const ScriptType* const functions = ProgramIn(program_).topLevelType;
    if (!functions) throw engine::InvalidOperation("This script declares no top-level functions.");
    const ScriptLock lock;
    const StackSlot kept = program_->slot;
    engine::List<StackSlot> slots = SlotsOf(arguments);
    return ToValue(VM::InvokeStatic(*functions, functionName, slots));
}

}  // namespace game
