#include <functional>

#include "game/scripting/debugger/frame_tracker.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/dynamic.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/host_calls.h"
#include "game/scripting/vm/lambdas.h"
#include "game/scripting/vm/operators.h"
#include "game/scripting/vm/vm.h"

namespace VYRGames::Scripting::VirtualMachine {
namespace {

// The arguments of the call before a CopyRefArg.
std::vector<StackSlot>& LastByRefArguments() {
    static auto* const arguments = new std::vector<StackSlot>;
    return *arguments;
}

// Slots from `top_` on hold no cell. Whatever an instruction leaves behind when it throws is cleared by the frame, or by
// the handler that takes over. All steps are forced inline, so that `code_` and `top_` stay in registers.
#pragma clang attribute push([[gnu::always_inline]], apply_to = function)
class Interpreter {
public:
    Interpreter(Activation& run, int32_t position, int depth)
        : run_(run),
          chunk_(run.Code),
          start_(chunk_.Code.data()),
          code_(start_ + position),
          locals_(run.Locals),
          top_(locals_ + chunk_.LocalCount + depth) {}

    StackSlot Run() {
        using enum OpCode;
        for (;;) {
            if (--Budget::Fuel < 0) [[unlikely]]
                Budget::CheckBudget();
            switch (const OpCode op = Read<OpCode>(code_)) {
                case Nop: break;
                case PushConst: Push(Next<StackSlot>()); break;
                case PushNull: Push({}); break;
                case PushTrue: Push(StackSlot::FromBool(true)); break;
                case PushFalse: Push(StackSlot::FromBool(false)); break;
                case PushI64: Push(StackSlot::FromI64(Read<int64_t>(code_))); break;
                case Pop: Take(); break;
                case Dup: Push(top_[-1]); break;
                case DupN:
                    for (const StackSlot& value : NextArguments()) Push(value);
                    break;

                case Add: Arithmetic<Add>(); break;
                case Sub: Arithmetic<Sub>(); break;
                case Mul: Arithmetic<Mul>(); break;
                case Div: Arithmetic<Div>(); break;
                case Rem: Arithmetic<Rem>(); break;
                case Inc: Step<Inc, 1>(); break;
                case Dec: Step<Dec, -1>(); break;
                case Eq: Compare<Eq, std::equal_to<>>(); break;
                case Ne: Compare<Ne, std::not_equal_to<>>(); break;
                case Lt: Compare<Lt, std::less<>>(); break;
                case Le: Compare<Le, std::less_equal<>>(); break;
                case Gt: Compare<Gt, std::greater<>>(); break;
                case Ge: Compare<Ge, std::greater_equal<>>(); break;
                case Not:
                    if (top_[-1].Tag == ValueTag::Bool) top_[-1].I64 ^= 1;
                    else Unary(op);
                    break;
                case Neg:
                case Pos:
                case CheckedNeg:
                case BitNot: Unary(op); break;
                case CheckedAdd:
                case CheckedSub:
                case CheckedMul:
                case BitAnd:
                case BitOr:
                case BitXor:
                case Shl:
                case Shr: Binary(op); break;

                case Jump: code_ = start_ + Read<int32_t>(code_); break;
                case JumpIfFalse: JumpIf(false); break;
                case JumpIfTrue: JumpIf(true); break;
                case Return: return Take();
                case ReturnVoid: return {};
                case BeginTry: OpenTry(); break;
                case EndTry: run_.Handlers.pop_back(); break;
                case Throw: ThrowTop(); break;

                case LoadLocal: Push(locals_[Read<uint16_t>(code_)]); break;
                case StoreLocal: locals_[Read<uint16_t>(code_)] = Take(); break;
                case LoadGlobal: Push(ReadGlobal(Next<std::string>())); break;
                case LoadScriptStaticField: Push(NextStaticField()); break;
                case StoreScriptStaticField: NextStaticField() = top_[-1]; break;
                case LoadStaticMember: Push(ReadHostMember(*Next<const HostMember*>(), {})); break;
                case StoreStaticMember: WriteHostMember(*Next<const HostMember*>(), {}, top_[-1]); break;
                case LoadMemberDynamic: LoadMemberOfTop(); break;
                case StoreMemberDynamic: StoreMemberOfTop(); break;
                case IndexGet: GetIndexOfTop(); break;
                case IndexSet: SetIndexOfTop(); break;

                case Cast: CastTop(*Next<const HostType*>()); break;
                case IsType: top_[-1] = StackSlot::FromBool(IsScriptTypeMatch(*Next<const HostType*>(), top_[-1])); break;
                case NewDefault: Push(DefaultOf(Next<const HostType*>())); break;
                case NewArray: top_[-1] = MakeArray(*Next<const HostType*>(), ToIndex(top_[-1])); break;
                case MakeLambda: MakeLambdaOfTop(); break;
                case NewScriptObject: CallConstructor(); break;
                case NewInstance:
                case CallStatic: CallBound<0>(); break;
                case CallInstanceStatic: CallBound<1>(); break;
                case CallInstanceDynamic: CallByName<false>(); break;
                case CallInstanceDynamicGeneric: CallByName<true>(); break;
                case CallStaticDynamic: CallOnType<HostType>(); break;
                case CallScriptStatic: CallOnType<ScriptType>(); break;
                case CallScriptBase: CallOnBase(); break;
                case CallValue: CallOnValue(); break;
                case CopyRefArg: CopyBack(); break;
                case Debug: {
                    const DebugResult after = RunDebugOp(chunk_, code_, locals_, top_);
                    code_ = after.Code;
                    top_ = after.Top;
                    break;
                }
            }
        }
    }

private:
    template <class T> const T& Next() { return std::get<T>(chunk_.Constants[Read<uint16_t>(code_)]); }
    InlineCache& NextCache() { return chunk_.Caches[Read<uint16_t>(code_)]; }
    Arguments NextArguments(int below = 0) {
        const std::size_t count = Read<uint8_t>(code_);
        return {top_ - below - count, count};
    }
    StackSlot& NextStaticField() {
        const ScriptType& type = *Next<const ScriptType*>();
        return type.StaticFieldValues[Read<uint16_t>(code_)];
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

    // ---- Operators

    void Unary(OpCode op) { top_[-1] = UnaryOperation(op, top_[-1]); }
    void Binary(OpCode op) { Replace(2, BinaryOperation(op, top_[-2], top_[-1])); }

    template <OpCode op> void Arithmetic() {
        StackSlot &a = top_[-2], &b = top_[-1];
        if (a.IsInt() && b.IsInt()) {
            a.I64 = IntegerArithmetic(op, a.I64, b.I64);
            if (b.Tag == ValueTag::I64) a.Tag = ValueTag::I64;
            else if (a.Tag == ValueTag::I32) a.I64 = int32_t(a.I64);
        } else if (a.IsNumeric() && b.IsNumeric()) {
            a.F64 = FloatArithmetic(op, a.AsDoubleUnchecked(), b.AsDoubleUnchecked());
            a.Tag = ValueTag::F64;
        } else {
            return Binary(op);
        }
        top_--;
    }

    template <OpCode op, int by> void Step() {
        StackSlot& value = top_[-1];
        if (value.Tag == ValueTag::I32) value.I64 = int32_t(value.I64 + by);
        else if (value.Tag == ValueTag::I64) value.I64 = IntegerArithmetic(OpCode::Add, value.I64, by);
        else Unary(op);
    }

    template <OpCode op, class Holds> void Compare() {
        StackSlot &a = top_[-2], &b = top_[-1];
        if (a.IsInt() && b.IsInt()) a.I64 = Holds()(a.I64, b.I64);
        else if (a.IsNumeric() && b.IsNumeric() && !std::isunordered(a.AsDoubleUnchecked(), b.AsDoubleUnchecked()))
            a.I64 = Holds()(a.AsDoubleUnchecked(), b.AsDoubleUnchecked());
        else return Binary(op);
        a.Tag = ValueTag::Bool;
        top_--;
    }

    void CastTop(const HostType& type) {
        StackSlot& value = top_[-1];
        if (type.Kind == TypeKind::Int32 && value.IsInt() && std::in_range<int32_t>(value.I64)) value.Tag = ValueTag::I32;
        else if (type.Kind == TypeKind::Single && value.IsFloat()) value = StackSlot::FromF32(float(value.F64));
        else if (type.Kind != TypeKind::Double || value.Tag != ValueTag::F64) ConvertArgument(value, type);
    }

    // ---- Control

    void JumpIf(bool wanted) {
        const int32_t target = Read<int32_t>(code_);
        const bool condition = top_[-1].Tag == ValueTag::Bool ? top_[-1].I64 : ExpectBool(top_[-1]);
        top_--;
        if (condition == wanted) code_ = start_ + target;
    }

    void OpenTry() {
        const int32_t position = Read<int32_t>(code_);
        const uint16_t type = Read<uint16_t>(code_);
        Read<uint16_t>(code_);
        run_.Handlers.push_back({position, type == kNone ? nullptr : std::get<const HostType*>(chunk_.Constants[type])});
    }

    void ThrowTop() {
        const StackSlot exception = ExceptionOf(Take());
        const int32_t position = run_.FindHandler(exception);
        if (position < 0) VirtualMachine::Throw(exception);
        code_ = start_ + position;
        top_ = locals_ + chunk_.LocalCount + 1;
    }

    // ---- Members

    static const ScriptField* CachedField(const ScriptObject* object, const InlineCache& cache) {
        const ScriptField* const field =
            object && object->Class->Id == cache.Newest.ReceiverType ? cache.Newest.Field : nullptr;
        return field && !field->IsStatic ? field : nullptr;
    }

    void LoadMemberOfTop() {
        const std::string& name = Next<std::string>();
        InlineCache& cache = NextCache();
        const auto* const object = top_[-1].As<ScriptObject>();
        if (const ScriptField* field = CachedField(object, cache)) top_[-1] = object->Fields[std::size_t(field->Slot)];
        else top_[-1] = LoadMember(top_[-1], name, cache);
    }

    void StoreMemberOfTop() {
        const std::string& name = Next<std::string>();
        InlineCache& cache = NextCache();
        auto* const object = top_[-2].As<ScriptObject>();
        if (const ScriptField* field = CachedField(object, cache)) StoreField(*object, *field, top_[-1]);
        else StoreMember(top_[-2], name, cache, top_[-1]);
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

    Activation& run_;
    const Chunk& chunk_;
    const uint8_t* const start_;
    const uint8_t* code_;
    StackSlot* const locals_;
    StackSlot* top_;
};
#pragma clang attribute pop

}  // namespace

StackSlot Interpret(Activation& run, int32_t position, int depth) { return Interpreter(run, position, depth).Run(); }

}  // namespace VYRGames::Scripting::VirtualMachine
