#pragma once

#include <cstdint>
#include <cstring>

namespace game::scripting {

// An instruction is one of these bytes and its operands, little-endian, without padding. A constant, a local, a cache and
// a field are 16 bits, a count 8, a target 32: the position of the instruction to go on with. Then what it does to the stack.
enum class OpCode : uint8_t {
    Nop,
    PushConst,  // constant              -> value
    PushNull,
    PushTrue,
    PushFalse,
    PushI64,  // 64 bits                 -> value
    Pop,
    Dup,
    DupN,  // count                      x... -> x... x...
    Add,
    Sub,
    Mul,
    Div,
    Rem,
    Neg,
    Pos,
    Inc,
    Dec,
    CheckedAdd,
    CheckedSub,
    CheckedMul,
    CheckedNeg,
    Eq,
    Ne,
    Lt,
    Le,
    Gt,
    Ge,
    Not,
    BitNot,
    BitAnd,
    BitOr,
    BitXor,
    Shl,
    Shr,
    Jump,                        // target
    JumpIfFalse,                 // target                          condition ->
    JumpIfTrue,                  // target                          condition ->
    LoadLocal,                   // local                           -> value
    LoadGlobal,                  // name                            -> value
    StoreLocal,                  // local                           value ->
    CallStatic,                  // method, count                   arguments -> result
    CallInstanceStatic,          // method, count                   receiver arguments -> result
    LoadStaticMember,            // member                          -> value
    StoreStaticMember,           // member                          value -> value
    CallInstanceDynamic,         // name, cache, count              receiver arguments -> result
    LoadMemberDynamic,           // name, cache                     receiver -> value
    StoreMemberDynamic,          // name, cache                     receiver value -> value
    NewInstance,                 // constructor, count              arguments -> object
    NewScriptObject,             // class, count                    arguments -> object
    CallInstanceDynamicGeneric,  // name, types, cache, count       receiver arguments -> result
    LoadScriptStaticField,       // class, field                    -> value
    StoreScriptStaticField,      // class, field                    value -> value
    CallScriptStatic,            // class, name, cache, count       arguments -> result
    CallScriptBase,              // class, name, count              this arguments -> result; ".ctor" names a constructor
    Cast,                        // type                            value -> value
    Own,                         //                                 value -> value; a structure that others hold is copied
    BeginTry,                    // target, type or kNone, local    the handler begins with the exception on the stack
    EndTry,
    Throw,       //                                          value ->
    NewArray,    // element type                             length -> array
    IndexGet,    // cache, count                             receiver indices -> value
    IndexSet,    // cache, count                             receiver indices value -> value
    MakeLambda,  // chunk, parameter count, count            captures -> lambda
    CallValue,   // count                                    callee arguments -> result
    Return,      //                                          value ->
    ReturnVoid,
    CopyRefArg,         // 8-bit argument number, local             right after a call, or after another of its kind
    NewDefault,         // type                                     -> value
    CallStaticDynamic,  // type, name, cache, count                 arguments -> result
    Debug,              // a DebugOp and its operands: see debugger/frame_tracker.h
    IsType,             // type                                     value -> bool
};

inline constexpr uint16_t kNone = 0xFFFF;  // the operand where there is no constant

// Reads an operand, and moves past it.
template <class T> T Read(const uint8_t*& code) {
    T value;
    std::memcpy(&value, code, sizeof value);
    code += sizeof value;
    return value;
}

}  // namespace game::scripting
