#include "game/scripting/debugger/frame_tracker.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/dynamic.h"
#include "game/scripting/vm/host_calls.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/machine.h"
#include "game/scripting/vm/vm.h"

namespace game::scripting {
namespace {

// The arguments of the call before a CopyRefArg.
std::vector<StackSlot>& LastByRefArguments() {
    static auto* const arguments = new std::vector<StackSlot>;
    return *arguments;
}

// Runs instructions as they stand in the stack code. Slots from `top_` on hold no cell.
class StackSteps {
public:
    StackSteps(const uint8_t* operands, StackSlot* top, const Machine& machine)
        : chunk_(*machine.frame.chunk), code_(operands), locals_(machine.frame.registers), top_(top) {}

    void Run(OpCode op) {
        using enum OpCode;
        switch (op) {
            case LoadGlobal: return Push(ReadGlobal(Next<std::string>()));
            case StoreScriptStaticField: NextStaticField() = Owned(top_[-1]); return;
            case LoadStaticMember: return Push(ReadHostMember(*Next<const HostMember*>(), {}));
            case StoreStaticMember: return WriteHostMember(*Next<const HostMember*>(), {}, top_[-1]);
            case StoreMemberDynamic: return StoreMemberOfTop();
            case IndexGet: return GetIndexOfTop();
            case IndexSet: return SetIndexOfTop();
            case IsType: top_[-1] = StackSlot::FromBool(IsScriptTypeMatch(*Next<const HostType*>(), top_[-1])); return;
            case NewDefault: return Push(DefaultOf(Next<const HostType*>()));
            case NewArray: top_[-1] = MakeArray(*Next<const HostType*>(), ToIndex(top_[-1])); return;
            case MakeLambda: return MakeLambdaOfTop();
            case NewScriptObject: return CallConstructor();
            case NewInstance:
            case CallStatic: return CallBound<0>();
            case CallInstanceStatic: return CallBound<1>();
            case CallInstanceDynamic: return CallByName<false>();
            case CallInstanceDynamicGeneric: return CallByName<true>();
            case CallStaticDynamic: return CallOnType<HostType>();
            case CallScriptStatic: return CallOnType<ScriptType>();
            case CallScriptBase: return CallOnBase();
            case CallValue: return CallOnValue();
            case CopyRefArg: return CopyBack();
            case Debug: RunDebugOp(chunk_, code_, locals_, top_); return;
            default: std::unreachable();  // the linker has an instruction for each of the others
        }
    }

private:
    template <class T> const T& Next() { return std::get<T>(chunk_.constants[Read<uint16_t>(code_)]); }
    InlineCache& NextCache() { return chunk_.caches[Read<uint16_t>(code_)]; }
    Arguments NextArguments(int below = 0) {
        const std::size_t count = Read<uint8_t>(code_);
        return {top_ - below - count, count};
    }
    StackSlot& NextStaticField() {
        const ScriptType& type = *Next<const ScriptType*>();
        return type.staticFieldValues[Read<uint16_t>(code_)];
    }

    void Push(StackSlot value) { ::new (top_++) StackSlot(std::move(value)); }
    StackSlot Take() { return std::move(*--top_); }
    void Replace(std::size_t count, StackSlot result) {
        while (count--) Take();
        Push(std::move(result));
    }
    void EndCall(Arguments arguments, std::size_t receivers, StackSlot result) {
        if (*code_ == uint8_t(OpCode::CopyRefArg)) LastByRefArguments().assign(arguments.begin(), arguments.end());
        Replace(arguments.size() + receivers, std::move(result));
    }

    // ---- Members

    void StoreMemberOfTop() {
        const std::string& name = Next<std::string>();
        StoreMember(top_[-2], name, NextCache(), top_[-1]);
        Replace(1, Take());
    }

    void GetIndexOfTop() {
        InlineCache& cache = NextCache();
        const Arguments indices = NextArguments();
        Replace(indices.size() + 1, GetIndexed(indices.data()[-1], indices, cache));
    }

    void SetIndexOfTop() {
        InlineCache& cache = NextCache();
        const Arguments indices = NextArguments(1);
        StackSlot value = top_[-1];
        SetIndexed(indices.data()[-1], {indices.data(), indices.size() + 1}, cache);
        Replace(indices.size() + 2, std::move(value));
    }

    // ---- Calls

    void MakeLambdaOfTop() {
        const Chunk& body = *Next<const Chunk*>();
        const std::size_t arity = Read<uint8_t>(code_);
        const Arguments captures = NextArguments();
        Replace(captures.size(), Make<LambdaValue>(body, captures, arity));
    }

    void CallConstructor() {
        const ScriptType& type = *Next<const ScriptType*>();
        const Arguments arguments = NextArguments();
        EndCall(arguments, 0, VM::Instantiate(type, arguments));
    }

    template <int receivers> void CallBound() {
        const HostMember& method = *Next<const HostMember*>();
        const Arguments arguments = NextArguments();
        if constexpr (receivers) EndCall(arguments, 1, InvokeHostMethod(method, arguments.data()[-1], arguments));
        else EndCall(arguments, 0, InvokeHostMethod(method, {}, arguments));
    }

    template <bool generic> void CallByName() {
        const std::string& name = Next<std::string>();
        const TypeList* const types = generic ? &Next<TypeList>() : nullptr;
        InlineCache& cache = NextCache();
        const Arguments arguments = NextArguments();
        EndCall(arguments, 1, CallInstance(arguments.data()[-1], name, arguments, cache, types));
    }

    template <class Type> void CallOnType() {
        const Type& type = *Next<const Type*>();
        const std::string& name = Next<std::string>();
        InlineCache& cache = NextCache();
        const Arguments arguments = NextArguments();
        EndCall(arguments, 0, CallStaticByName(type, name, arguments, cache));
    }

    void CallOnBase() {
        const ScriptType& type = *Next<const ScriptType*>();
        const std::string& name = Next<std::string>();
        const Arguments arguments = NextArguments();
        EndCall(arguments, 1, CallBase(type, arguments.data()[-1], name, arguments));
    }

    void CallOnValue() {
        const Arguments arguments = NextArguments();
        EndCall(arguments, 1, InvokeValue(arguments.data()[-1], arguments));
    }

    void CopyBack() {
        std::vector<StackSlot>& arguments = LastByRefArguments();
        const std::size_t number = Read<uint8_t>(code_), local = Read<uint16_t>(code_);
        if (number < arguments.size()) locals_[local] = std::move(arguments[number]);
        if (*code_ != uint8_t(OpCode::CopyRefArg)) arguments.clear();
    }

    const Chunk& chunk_;
    const uint8_t* code_;
    StackSlot* const locals_;
    StackSlot* top_;
};

}  // namespace

void RunStackStep(OpCode op, const uint8_t* operands, StackSlot* top, const Machine& machine) {
    StackSteps(operands, top, machine).Run(op);
}

}  // namespace game::scripting
