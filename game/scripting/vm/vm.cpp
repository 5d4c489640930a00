#include "game/scripting/vm/vm.h"

#include "game/scripting/sandbox/guard.h"
#include "game/scripting/sandbox/object_gate.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/machine.h"

namespace game::scripting {
namespace {

const ScriptHost* currentHost = nullptr;  // null between runs

// The registers of one run.
class Frame {
public:
    explicit Frame(const Chunk& chunk) : size_(std::size_t(chunk.localCount + chunk.maxStack)), slots_(Machine::top) {
        if (size_ > std::size_t(Machine::end - slots_))
            FailLimit("script evaluation stack overflow (limit {} slots)", Machine::kMostRegisters);
        for (StackSlot& local : std::span(slots_, std::size_t(chunk.localCount))) local.tag = ValueTag::Null;
        Machine::top += size_;
        Budget::fuel -= int64_t(size_ / 32);
    }
    Frame(const Frame&) = delete;
    ~Frame() {
        for (StackSlot& slot : std::span(slots_, size_)) slot = {};
        Machine::top = slots_;
    }
    StackSlot* Slots() const { return slots_; }

private:
    std::size_t size_;
    StackSlot* slots_;
};

void WidenToDeclared(StackSlot& value, const HostType* declared) {
    if (MustWiden(value, declared)) ConvertArgument(value, *declared);
}

void InitFieldDefaults(ScriptObject& object) {
    for (const ScriptType* type = object.classOf; type; type = type->baseType)
        for (const auto& [name, field] : type->fields)
            if (!field.isStatic)
                object.ValueOf(field) = field.initialValue ? *field.initialValue : DefaultOf(field.declaredType);
}

void RunFieldInitializers(const StackSlot& object, const ScriptType& type) {
    if (type.baseType) RunFieldInitializers(object, *type.baseType);
    if (type.fieldInitializer) VM::RunScriptMethod(*type.fieldInitializer, object);
}

[[noreturn]] void FailNoConstructor(const ScriptType& type, std::size_t count) {
    Fail("No constructor on {} taking {} argument(s)", type.name, count);
}

}  // namespace

VM::Entry::Entry(Program& program, const ScriptHost* host) {
    if (IsRunning()) return;
    outermost_ = StackSlot(&program);
    Heap::CollectIfGrown();
    currentHost = host ? host : &ScriptHost::Default();
    Budget::ApplyLimits(program.runSettings.limits ? &*program.runSettings.limits : nullptr);
    ObjectSandboxGate::Configure(&Budget::Limits());
}

VM::Entry::~Entry() {
    if (outermost_.IsNull()) return;
    ObjectSandboxGate::Configure(nullptr);
    Budget::Lift();
    currentHost = nullptr;
}

StackSlot VM::Run(const Chunk& chunk, StackSlot* locals, const ScriptHost* host) {
    const ChunkRunSettings& settings = chunk.owner->runSettings;
    const Entry entry(*chunk.owner, host);
    const Budget::Nested nested;
    std::optional<MethodInvocationGuard::PolicyScope> policy;
    std::optional<ObjectSandboxGate::Scope> sandbox;
    if (settings.matcher && !MethodInvocationGuard::CurrentPolicy()) {
        policy.emplace(settings.matcher);
        // A tester's script, which has neither policy nor sandbox, has called something that runs this one.
        if (!entry.IsOutermost() && settings.limits) sandbox.emplace(*settings.limits);
    }
    const Budget::TrustedPause pause;
    return Interpret(chunk, locals);
}

StackSlot VM::Execute(const Chunk& chunk, const ScriptHost& host) { return Run(chunk, Frame(chunk).Slots(), &host); }

StackSlot VM::ExecuteLambda(const StackSlot& value, std::span<const StackSlot> arguments) {
    const LambdaValue& lambda = *value.As<LambdaValue>();
    const Chunk& body = lambda.body;
    const Frame frame(body);
    std::copy_n(arguments.begin(), std::min(arguments.size(), lambda.arityCount), frame.Slots());
    for (std::size_t i = 0; i < lambda.captures.size(); i++) frame.Slots()[body.captureSlots[i]] = lambda.captures[i];
    if (body.ownSlot >= 0) frame.Slots()[body.ownSlot] = value;
    return Run(body, frame.Slots());
}

StackSlot VM::RunScriptMethod(const ScriptMethod& method, const StackSlot& self, Arguments arguments) {
    if (!method.body) Fail("Cannot call the abstract method '{}'", method.name);
    const Frame frame(*method.body);
    StackSlot* const parameters = frame.Slots() + !method.isStatic;
    if (!method.isStatic) *frame.Slots() = self;
    bool givesBack = false;
    for (std::size_t i = 0; const ScriptMethodParameter& declared : method.parameters) {
        parameters[i] = i < arguments.size() ? arguments[i] : declared.defaultValue.value_or(StackSlot());
        WidenToDeclared(parameters[i++], declared.declaredType);
        givesBack |= declared.IsByRef();
    }

    StackSlot result = Run(*method.body, frame.Slots());
    WidenToDeclared(result, method.returnType);
    if (givesBack)
        for (std::size_t i = 0; i < std::min(arguments.size(), method.parameters.size()); i++)
            if (method.parameters[i].IsByRef()) arguments[i] = parameters[i];
    return result;
}

StackSlot VM::Instantiate(const ScriptType& type, Arguments arguments) {
    if (type.isAbstract) Fail("Cannot instantiate abstract class {}", type.name);
    if (arguments.empty() && !type.constructors.empty() && !type.FindConstructor(0)) FailNoConstructor(type, 0);
    Budget::Work(std::size_t(type.instanceFieldCount) * 4);
    const auto object = Make<ScriptObject>(type);
    InitFieldDefaults(*object);
    RunFieldInitializers(object, type);
    RunConstructor(type, object, arguments);
    return object;
}

void VM::RunConstructor(const ScriptType& type, const StackSlot& self, Arguments arguments) {
    if (const ScriptMethod* chosen = type.FindConstructorOverload(arguments)) RunScriptMethod(*chosen, self, arguments);
    else if (!arguments.empty()) FailNoConstructor(type, arguments.size());
    else if (type.baseType) RunConstructor(*type.baseType, self, {});
}

StackSlot VM::InvokeStatic(const ScriptType& container, std::string_view name, Arguments arguments) {
    const ScriptMethod* const method = container.FindMethodRecursiveOverload(name, arguments, ScriptType::Among::Static);
    if (!method) Fail("No top-level function named '{}' takes {} argument(s)", name, arguments.size());
    return RunScriptMethod(*method, {}, arguments);
}

bool VM::IsRunning() { return currentHost; }
const ScriptHost& VM::CurrentHost() { return IsRunning() ? *currentHost : ScriptHost::Default(); }

}  // namespace game::scripting
