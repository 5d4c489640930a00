#include "game/scripting/bytecode/linker.h"

#include <algorithm>

#include "game/scripting/bytecode/chunk_builder.h"
#include "game/scripting/bytecode/shape.h"
#include "game/scripting/vm/conversions.h"

namespace game::scripting {
namespace {

constexpr Step operator+(Step step, int more) { return Step(int(step) + more); }

// Turns stack code into instructions with registers. It notes what each place of the stack stands for, and copies a local or
// a number there only if an instruction needs it there.
class Linker {
public:
    Linker(Chunk& chunk, std::span<const int> depths)
        : chunk_(chunk), code_(chunk.code), depths_(depths), places_(code_.size() + 1) {
        if (chunk.localCount + chunk.maxStack > UINT16_MAX) throw ChunkOverflow("more than 65535 variables in one body");
    }

    void Run() {
        FindPlaces();
        bool flows = false;
        for (at_ = 0; at_ < code_.size(); at_ = next_) {
            next_ = at_ + ShapeOf(code_.subspan(at_))->Size();
            if (depths_[at_] < 0) {
                flows = false;
                continue;
            }
            if (places_[at_].isTarget || !flows) {
                if (flows) SettleAll();
                stack_.assign(std::size_t(depths_[at_]), {});
                result_ = -1;
            }
            places_[at_].linked = int(linked_.size());
            flows = ShapeOf(code_.subspan(at_))->goesOn;
            Translate();
        }
        for (std::size_t i = 0; i < linked_.size(); i++)
            if (targets_[i] >= 0) linked_[i].more.way.to = places_[std::size_t(targets_[i])].linked - int(i);
        chunk_.linked = std::move(linked_);
        chunk_.lineInfo = std::move(lines_);
        chunk_.length = places_.back().number;
    }

private:
    struct Place {
        int number = 0;  // how many instructions stand before the one at this place
        int linked = 0;
        bool isTarget = false;
    };
    struct Value {
        enum { Settled, Local, Number, Condition } kind = Settled;
        uint16_t local = 0;
        ValueTag tag = ValueTag::Null;
        int64_t bits = 0;
    };
    struct Comparison {
        int op;  // the comparison, counted from OpCode::Eq
        uint16_t b, c;
        bool isWhole;
    };

    // ---- Reading

    OpCode OpAt(std::size_t at) const { return at < code_.size() ? OpCode(code_[at]) : OpCode::Nop; }
    template <class T> T OperandAt(std::size_t at, std::size_t offset = 1) const {
        const uint8_t* from = &code_[at + offset];
        return Read<T>(from);
    }
    uint16_t Index(std::size_t offset = 1) const { return OperandAt<uint16_t>(at_, offset); }
    bool IsFollowedBy(OpCode op) const { return OpAt(next_) == op && !places_[next_].isTarget; }
    static bool IsConditional(OpCode op) { return op == OpCode::JumpIfFalse || op == OpCode::JumpIfTrue; }

    void FindPlaces() {
        int number = 0;
        for (std::size_t at = 0; at < code_.size(); number++) {
            places_[at].number = number;
            const Shape& shape = *ShapeOf(code_.subspan(at));
            if (depths_[at] >= 0 && shape.operands.starts_with('t')) {
                const std::optional<std::size_t> beyond = IsConditional(OpAt(at)) ? ChoiceFrom(at) : std::nullopt;
                places_[beyond.value_or(std::size_t(OperandAt<int32_t>(at)))].isTarget = true;
            }
            at += shape.Size();
        }
        places_.back().number = number;
    }

    // `a && b` leaves a false a on the stack for the code that follows. If that is another conditional jump, gives the place
    // where it leads in the end.
    std::optional<std::size_t> ChoiceFrom(std::size_t jump) const {
        if (jump == 0 || OpAt(jump - 1) != OpCode::Dup || OpAt(jump + kJumpSize) != OpCode::Pop || depths_[jump - 1] < 0)
            return {};
        const bool value = OpAt(jump) == OpCode::JumpIfTrue;
        auto at = std::size_t(OperandAt<int32_t>(jump));
        for (int hops = 0; hops < 16; hops++) {
            const bool keeps = OpAt(at) == OpCode::Dup;
            if (keeps) at++;
            if (!IsConditional(OpAt(at)) || (keeps && OpAt(at + kJumpSize) != OpCode::Pop)) return {};
            const bool taken = value == (OpAt(at) == OpCode::JumpIfTrue);
            if (!taken) return at + kJumpSize + keeps;
            at = std::size_t(OperandAt<int32_t>(at));
            if (!keeps) return at;
        }
        return {};
    }

    // ---- Writing

    void Emit(Step step, Instruction instruction, std::size_t target = SIZE_MAX) {
        instruction.run = HandlerOf(step);
        if (target != SIZE_MAX) {
            const int after = places_[at_].number + 1;
            instruction.more.way = {0, after - places_[target].number};
        }
        linked_.push_back(instruction);
        steps_.push_back(step);
        lines_.push_back(chunk_.lineInfo[at_]);
        targets_.push_back(target == SIZE_MAX ? -1 : int(target));
        result_ = -1;
    }
    uint16_t Register(std::size_t place) const { return uint16_t(std::size_t(chunk_.localCount) + place); }

    // Emits an instruction that takes so many values from the stack and leaves its result in their place. `movable`: the
    // result may go straight to a local instead.
    void EmitResult(std::size_t takes, Step step, Instruction instruction, bool movable = true) {
        stack_.resize(stack_.size() - takes);
        instruction.a = Register(stack_.size());
        Emit(step, instruction);
        stack_.emplace_back();
        if (movable) result_ = int(linked_.size()) - 1;
    }

    void Settle(std::size_t place) {
        const Value value = std::exchange(stack_[place], {});
        const uint16_t to = Register(place);
        if (value.kind == Value::Local) Emit(Step::Copy, {.a = to, .b = value.local});
        else if (value.kind == Value::Number)
            Emit(Step::Load, {.a = to, .b = uint16_t(value.tag), .more = {.whole = value.bits}});
        else if (value.kind == Value::Condition) SettleCondition(to);
    }
    void SettleCondition(uint16_t to) {
        if (condition_.isWhole) {
            const auto above = uint16_t(to + 1);  // where the number lay in the stack code
            Emit(Step::Load, {.a = above, .b = uint16_t(ValueTag::I64), .more = {.whole = int16_t(condition_.c)}});
            condition_.c = above;
        }
        Emit(Step::Compare + condition_.op, {.a = to, .b = condition_.b, .c = condition_.c});
        result_ = int(linked_.size()) - 1;
    }
    void SettleLast(std::size_t count) {
        for (std::size_t place = stack_.size() - count; place < stack_.size(); place++) Settle(place);
    }
    void SettleAll() { SettleLast(stack_.size()); }
    // Call this before a local changes: places of the stack that stand for it get its old value.
    void SettleLocal(uint16_t local) {
        for (std::size_t place = 0; place < stack_.size(); place++)
            if (stack_[place].kind == Value::Local && stack_[place].local == local) Settle(place);
    }

    // The register of a value, counted from the top of the stack.
    uint16_t Find(std::size_t fromTop) {
        const std::size_t place = stack_.size() - 1 - fromTop;
        if (stack_[place].kind == Value::Local) return stack_[place].local;
        if (stack_[place].kind != Value::Settled) Settle(place);
        return Register(place);
    }
    bool IsSettled(std::size_t fromTop) const { return stack_[stack_.size() - 1 - fromTop].kind == Value::Settled; }

    // ---- Each instruction

    void Translate() {
        using enum OpCode;
        const OpCode op = OpAt(at_);
        if (!stack_.empty() && stack_.back().kind == Value::Condition && !IsConditional(op) && !(op == Dup && IsChoice()))
            Settle(stack_.size() - 1);
        switch (op) {
            case Nop: return;
            case PushNull: return PushNumber(ValueTag::Null, 0);
            case PushTrue: return PushNumber(ValueTag::Bool, 1);
            case PushFalse: return PushNumber(ValueTag::Bool, 0);
            case PushI64: return PushNumber(ValueTag::I64, OperandAt<int64_t>(at_));
            case PushConst: return PushConstant();
            case LoadLocal: return stack_.push_back({Value::Local, Index()});
            case StoreLocal: return StoreToLocal(Index());
            case Pop: return DropTop();
            case Dup: return IsChoice() ? Choose() : Duplicate(1);
            case DupN: return Duplicate(code_[at_ + 1]);

            case Add:
            case Sub:
            case Mul:
            case Div:
            case Rem: return Calculate(int(op) - int(Add));
            case CheckedAdd:
            case CheckedSub:
            case CheckedMul:
            case BitAnd:
            case BitOr:
            case BitXor:
            case Shl:
            case Shr: {
                const uint16_t b = Find(1), c = Find(0);
                return EmitResult(2, Step::Binary, {.b = b, .c = c, .d = uint16_t(op)});
            }
            case Inc: return EmitUnary(Step::Inc);
            case Dec: return EmitUnary(Step::Dec);
            case Not: return EmitUnary(Step::Not);
            case Neg:
            case Pos:
            case CheckedNeg:
            case BitNot: return EmitUnary(Step::Unary);
            case Eq:
            case Ne:
            case Lt:
            case Le:
            case Gt:
            case Ge: return Compare(int(op) - int(Eq));
            case Cast: return CastTop(Index());
            case OpCode::Own: return OwnTop();

            case OpCode::Jump: return JumpTo(std::size_t(OperandAt<int32_t>(at_)));
            case OpCode::JumpIfFalse: return JumpToIf(std::size_t(OperandAt<int32_t>(at_)), false);
            case OpCode::JumpIfTrue: return JumpToIf(std::size_t(OperandAt<int32_t>(at_)), true);
            case OpCode::Return: return EmitReturn();
            case ReturnVoid: return Emit(Step::ReturnNull, {.a = Register(stack_.size()), .more = {.way = {0, Rest()}}});
            case OpCode::BeginTry: return Emit(Step::BeginTry, {.a = Index(5)}, std::size_t(OperandAt<int32_t>(at_)));
            case OpCode::EndTry: return Emit(Step::EndTry, {});
            case OpCode::Throw: return SettleLast(1), Emit(Step::Throw, {.a = Find(0)});

            case LoadMemberDynamic: return EmitLoad(1, Step::LoadField, {.b = Find(0), .c = Index(3), .d = Index(1)});
            case StoreMemberDynamic: return StoreMember();
            case IndexGet:
                if (code_[at_ + 3] != 1) break;
                return EmitLoad(2, Step::LoadIndexed, {.b = Find(1), .c = Find(0), .d = Index(1)});
            case IndexSet: return StoreElement();
            case LoadScriptStaticField: return EmitResult(0, Step::LoadStatic, {.b = Index(3), .c = Index(1)});
            case CallInstanceDynamic: return Call(Step::CallMethod, code_[at_ + 5], 1, Index(3));
            case CallScriptStatic: return Call(Step::CallFunction, code_[at_ + 7], 0, Index(5));
            case CopyRefArg: SettleLocal(Index(2)); break;
            default: break;
        }
        EmitStackStep();
    }

    // Emits an instruction that works as in the stack code: its values must lie in their own places on the stack.
    void EmitStackStep() {
        const Shape& shape = *ShapeOf(code_.subspan(at_));
        std::size_t takes = std::size_t(shape.takes);
        for (std::size_t offset = 1; const char operand : shape.operands) {
            if (operand == 'n') takes += code_[at_ + offset];
            offset += Shape::SizeOf(operand);
        }
        SettleLast(takes);
        Emit(Step::StackStep,
             {.a = Register(stack_.size()), .b = uint16_t(OpAt(at_)), .more = {.operands = int32_t(at_ + 1)}});
        stack_.resize(stack_.size() - takes + std::size_t(shape.gives));
    }

    void PushNumber(ValueTag tag, int64_t bits) { stack_.push_back({Value::Number, 0, tag, bits}); }
    void PushConstant() {
        const StackSlot& value = std::get<StackSlot>(chunk_.constants[Index()]);
        if (value.IsObject()) EmitResult(0, Step::LoadCell, {.b = Index()});
        else PushNumber(value.tag, value.i64);
    }

    void StoreToLocal(uint16_t local) {
        const Value value = stack_.back();
        const uint16_t from = Register(stack_.size() - 1);
        stack_.pop_back();
        SettleLocal(local);
        if (value.kind == Value::Number)
            Emit(Step::Load, {.a = local, .b = uint16_t(value.tag), .more = {.whole = value.bits}});
        else if (value.kind == Value::Settled && result_ >= 0) linked_[std::size_t(result_)].a = local, result_ = -1;
        else if (value.kind == Value::Settled) Emit(Step::Take, {.a = local, .b = from});
        else if (value.local != local) Emit(Step::Copy, {.a = local, .b = value.local});
    }

    void DropTop() {
        if (IsSettled(0)) Emit(Step::Drop, {.a = Register(stack_.size() - 1)});
        stack_.pop_back();
    }

    void Duplicate(std::size_t count) {
        for (std::size_t i = 0; i < count; i++) {
            const std::size_t place = stack_.size() - count;
            const Value value = stack_[place];
            if (value.kind == Value::Settled) Emit(Step::Copy, {.a = Register(stack_.size()), .b = Register(place)});
            stack_.push_back(value);
        }
    }

    void Calculate(int operation) {
        const Value right = stack_.back();
        const uint16_t b = Find(1);
        const bool isPlain = operation < int(OpCode::Div) - int(OpCode::Add) || (right.bits != 0 && right.bits != -1);
        if (right.kind == Value::Number && right.tag == ValueTag::I64 && isPlain)
            EmitResult(2, Step::AddWhole + operation, {.b = b, .more = {.whole = right.bits}});
        else if (right.kind == Value::Number && right.tag == ValueTag::F64)
            EmitResult(2, Step::AddReal + operation, {.b = b, .more = {.whole = right.bits}});
        else EmitResult(2, Step::Add + operation, {.b = b, .c = Find(0)});
    }
    void EmitUnary(Step step) {
        const uint16_t b = Find(0);
        EmitResult(1, step, {.b = b, .d = uint16_t(OpAt(at_))});
    }

    void Compare(int operation) {
        const Value right = stack_.back();
        const bool isWhole = right.kind == Value::Number && right.tag == ValueTag::I64 && std::in_range<int16_t>(right.bits);
        const uint16_t b = Find(1), c = isWhole ? uint16_t(right.bits) : Find(0);
        condition_ = {operation, b, c, isWhole};
        stack_.pop_back();
        stack_.back() = {Value::Condition};
    }

    // A type without conversions of its own leaves every value as it is.
    void CastTop(uint16_t constant) {
        const HostType& type = *std::get<const HostType*>(chunk_.constants[constant]);
        if (!type.IsPrimitive() && type.kind != TypeKind::Nullable && type.kind != TypeKind::Delegate) return;
        Value& top = stack_.back();
        if (top.kind == Value::Number && (top.tag == ValueTag::Null || &type == Builtin().ofTag[int(top.tag)])) return;
        if (top.kind == Value::Number && top.tag >= ValueTag::I32 && top.tag <= ValueTag::F64 && type.IsNumeric()) {
            StackSlot number;
            number.tag = top.tag;
            number.i64 = top.bits;
            ConvertArgument(number, type);
            top.tag = number.tag;
            top.bits = number.i64;
            return;
        }
        const int width = type.kind == TypeKind::Int32    ? 0
                          : type.kind == TypeKind::Int64  ? 1
                          : type.kind == TypeKind::Double ? 2
                                                          : -1;
        if (width >= 0 && result_ >= 0 && IsSettled(0) && steps_.back() >= Step::Add && steps_.back() <= Step::RemReal) {
            steps_.back() = Step::CalculateTo + 15 * width + (int(steps_.back()) - int(Step::Add));
            linked_.back().run = HandlerOf(steps_.back());
            linked_.back().d = constant;
            return;
        }
        const uint16_t b = Find(0);
        const Step step = type.kind == TypeKind::Int32    ? Step::CastToInt32
                          : type.kind == TypeKind::Int64  ? Step::CastToInt64
                          : type.kind == TypeKind::Double ? Step::CastToDouble
                                                          : Step::CastToOther;
        EmitResult(1, step, {.b = b, .c = constant});
    }

    void OwnTop() {
        if (stack_.back().kind == Value::Number) return;
        const uint16_t b = Find(0);
        EmitResult(1, Step::Own, {.b = b});
    }

    // ---- Jumps

    static constexpr std::size_t kJumpSize = 5;

    bool IsChoice() const { return IsConditional(OpAt(at_ + 1)) && ChoiceFrom(at_ + 1).has_value(); }
    void Choose() {
        const bool wanted = OpAt(at_ + 1) == OpCode::JumpIfTrue;
        const std::size_t target = *ChoiceFrom(at_ + 1);
        next_ = at_ + 1 + kJumpSize + 1;
        JumpToIf(target, wanted);
    }

    void JumpToIf(std::size_t target, bool wanted) {
        const Value value = stack_.back();
        if (value.kind == Value::Number && value.tag == ValueTag::Bool) {
            stack_.pop_back();
            if (value.bits == wanted) JumpTo(target);
            return;
        }
        const uint16_t a = value.kind == Value::Condition ? uint16_t(0) : Find(0);
        stack_.pop_back();
        SettleAll();
        const auto& [op, b, c, isWhole] = condition_;
        if (value.kind == Value::Condition)
            Emit((isWhole ? Step::JumpIfWhole : Step::JumpIf) + op + (wanted ? 0 : 6), {.b = b, .c = c}, target);
        else Emit(wanted ? Step::JumpIfTrue : Step::JumpIfFalse, {.a = a}, target);
    }

    static bool IsConditional(Step step) { return step >= Step::JumpIf && step < Step::Jump; }
    static Step Opposite(Step step) {
        if (step >= Step::JumpIfTrue) return step == Step::JumpIfTrue ? Step::JumpIfFalse : Step::JumpIfTrue;
        const int number = int(step) - int(Step::JumpIf);
        return step + (number % 12 < 6 ? 6 : -6);
    }

    // A jump back to a loop's condition. The condition is copied to here instead, which saves a jump in each turn.
    void JumpTo(std::size_t target) {
        constexpr std::size_t kMostCopied = 4;
        SettleAll();
        const auto top = std::size_t(places_[target].linked);
        std::size_t condition = top;
        while (target <= at_ && condition < linked_.size() && condition < top + kMostCopied &&
               steps_[condition] <= Step::LastThatFlows)
            condition++;
        if (target > at_ || condition >= linked_.size() || !IsConditional(steps_[condition]))
            return Emit(Step::Jump, {}, target);

        for (std::size_t i = top; i < condition; i++) {
            Emit(steps_[i], Instruction(linked_[i]));
            lines_.back() = lines_[i];
        }
        const auto beyond = std::size_t(targets_[condition]);
        const int after = places_[at_].number + 1, asked = linked_[condition].more.way.cost + places_[beyond].number;
        Instruction again = linked_[condition];
        const bool counts = condition == top && !places_[at_].isTarget && CountsFor(again, steps_[condition]);
        if (counts) linked_.pop_back(), steps_.pop_back(), lines_.pop_back(), targets_.pop_back(), again.a = again.b;
        again.more.way = {int(condition) + 1 - int(linked_.size()), after - places_[target].number};
        const Step opposite = Opposite(steps_[condition]);
        Emit(counts ? Step::CountAndJumpIf + (int(opposite) - int(Step::JumpIf)) : opposite, again);
        lines_.back() = lines_[condition];
        Emit(Step::Jump, {}, beyond);
        linked_.back().more.way.cost += asked - places_[target].number;
    }

    // Whether the last instruction is the `i++` of a loop and the condition compares i: a single instruction can then do
    // both.
    bool CountsFor(const Instruction& condition, Step step) const {
        const Instruction& last = linked_.back();
        return step >= Step::JumpIf + 6 && step < Step::JumpIf + 12 && steps_.back() == Step::Inc && last.a == condition.b &&
               last.b == condition.b;
    }

    int32_t Rest() const { return places_[at_].number + 1 - places_.back().number; }

    void EmitReturn() {
        const uint16_t b = Find(0);
        stack_.pop_back();
        Emit(Step::Return, {.a = Register(stack_.size()), .b = b, .more = {.way = {0, Rest()}}});
    }

    // ---- Members and calls

    // What lies in a register of the stack is freed by the result that takes its place.
    void EmitLoad(std::size_t takes, Step step, Instruction instruction) {
        const bool movable = instruction.b < chunk_.localCount;
        EmitResult(takes, step, instruction, movable);
    }

    void StoreMember() {
        if (!IsFollowedBy(OpCode::Pop)) return EmitStackStep();
        EmitStore(1, Step::StoreField,
                  {.a = Find(1), .b = Find(0), .c = Index(3), .d = Index(1), .more = {.whole = IsSettled(0)}});
    }
    void StoreElement() {
        if (!IsFollowedBy(OpCode::Pop) || code_[at_ + 3] != 1) return EmitStackStep();
        EmitStore(2, Step::StoreIndexed,
                  {.a = Find(2), .b = Find(1), .c = Find(0), .d = Index(1), .more = {.whole = IsSettled(0)}});
    }
    // Stores need no result, so the Pop that follows in the stack code is skipped.
    void EmitStore(std::size_t below, Step step, Instruction instruction) {
        Emit(step, instruction);
        if (IsSettled(below)) Emit(Step::Drop, {.a = instruction.a});
        stack_.resize(stack_.size() - below - 1);
        next_++;
    }

    void Call(Step step, std::size_t count, std::size_t receivers, uint16_t cache) {
        if (OpAt(next_) == OpCode::CopyRefArg) return EmitStackStep();
        SettleLast(count + receivers);
        const auto operands = int32_t(at_ + 1);
        EmitResult(count + receivers, step, {.b = uint16_t(count), .c = cache, .more = {.operands = operands}}, false);
    }

    Chunk& chunk_;
    const std::span<const uint8_t> code_;
    const std::span<const int> depths_;
    std::vector<Place> places_;  // by position in the code
    std::size_t at_ = 0, next_ = 0;

    std::vector<Value> stack_;
    Comparison condition_{};  // the comparison behind the value on the top, if that is a condition
    // The instruction that has just left its result on the top, if the result can still go elsewhere; -1: none
    int result_ = -1;

    std::vector<Instruction> linked_;
    std::vector<Step> steps_;
    std::vector<int> lines_;
    std::vector<int> targets_;  // where each jump leads in the code; -1: it is no jump
};

}  // namespace

void Link(Chunk& chunk, std::span<const int> depths) { Linker(chunk, depths).Run(); }

}  // namespace game::scripting
