#pragma once

#include "game/scripting/vm/stack_slot.h"

// The code that the machine runs: that of a chunk, with registers instead of a stack. The registers of a run are its locals,
// followed by the places of the stack, so values are written directly where they are needed.
namespace game::scripting {

struct Instruction;
struct Machine;

// Does one instruction, and ends by jumping to that of the next. No register of the processor is saved in between.
typedef __attribute__((preserve_none)) void (*Handler)(const Instruction*, StackSlot* registers, Machine&);

struct Way {
    int32_t to;  // how many instructions further the target is; below 0: backwards
    // Instructions of the budget. A run pays in advance for everything up to the end of its code, and gets back what a jump
    // skips
    int32_t cost;
};

struct Instruction {
    union More {
        int64_t whole = 0;
        double real;
        Way way;
        int32_t operands;  // where the instruction's operands lie in the stack code
    };

    Handler run = nullptr;
    uint16_t a = 0, b = 0, c = 0, d = 0;
    More more{};
};

// The comments tell the operands: registers a, b and c, with the result in a, unless said otherwise. Six comparisons follow
// each other as in OpCode.
enum class Step : uint8_t {
    Copy,      // b
    Take,      // b, which is left empty
    Own,       // b, but a copy of it if it is a structure that others hold, too
    Load,      // the number or truth value `whole`, of the tag b
    LoadCell,  // constant b
    Drop,      // a is left empty

    // Five operators, three times: for the operands b and c, for b and `whole`, and for b and `real`
    Add,
    Sub,
    Mul,
    Div,
    Rem,
    AddWhole,
    SubWhole,
    MulWhole,
    DivWhole,
    RemWhole,
    AddReal,
    SubReal,
    MulReal,
    DivReal,
    RemReal,
    // The same fifteen operators as above, with the result converted to int, long or double, as constant d says.
    CalculateTo,
    Binary = CalculateTo + 45,  // any other operator: its OpCode is d
    Inc,
    Dec,
    Not,
    Unary,  // its OpCode is d

    Compare,  // b and c
    CompareEnd = Compare + 6,

    CastToInt32 = CompareEnd,  // b. All four have their type as constant c
    CastToInt64,
    CastToDouble,
    CastToOther,

    LoadField,    // a field of b: cache c, name d
    LoadIndexed,  // the element of b at index c: cache d
    LoadStatic,   // field b of the class that is constant c
    // a loop's condition is copied to the loop's end only if it consists of operations up to here
    LastThatFlows = LoadStatic,

    StoreField,    // a field of a, which is set to b: cache c, name d. `whole`: b may be emptied
    StoreIndexed,  // the element of a at index b, which is set to c: cache d, `whole` as for StoreField

    // These jump along `way` if the condition holds. With 6 added to the code, they jump if it doesn't.
    JumpIf,                         // b and c
    JumpIfWhole = JumpIf + 12,      // b and the signed number c
    JumpIfTrue = JumpIfWhole + 12,  // a
    JumpIfFalse,
    Jump,
    CountAndJumpIf,  // if the condition holds between b and c, once b has grown by 1

    CallMethod = CountAndJumpIf + 6,  // of the object in a, with the b arguments after it: cache c
    CallFunction,                     // with b arguments from a on: cache c
    Return,                           // b; the registers below a may hold cells
    ReturnNull,
    BeginTry,  // the way leads to the handler; exceptions of the type that is constant a, or kNone
    EndTry,
    Throw,      // a
    StackStep,  // the OpCode b, as it stands in the stack code: a is the register after the top of the stack
    Count,
};
Handler HandlerOf(Step);

}  // namespace game::scripting
