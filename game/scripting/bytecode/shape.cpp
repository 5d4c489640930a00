#include "game/scripting/bytecode/shape.h"

#include <array>

namespace game::scripting {
namespace {

constexpr Shape ShapeOf(OpCode op) {
    using enum OpCode;
    switch (op) {
        case Nop:
        case EndTry: return {"", 0, 0};
        case PushNull:
        case PushTrue:
        case PushFalse: return {"", 0, 1};
        case PushConst:
        case LoadGlobal:
        case LoadStaticMember:
        case NewDefault: return {"k", 0, 1};
        case PushI64: return {"8", 0, 1};
        case Pop: return {"", 1, 0};
        case Dup: return {"", 1, 2};
        case DupN: return {"n", 0, 0};
        case Neg:
        case Pos:
        case Inc:
        case Dec:
        case CheckedNeg:
        case Not:
        case BitNot:
        case Own: return {"", 1, 1};
        case Jump: return {"t", 0, 0, false};
        case JumpIfFalse:
        case JumpIfTrue: return {"t", 1, 0};
        case LoadLocal: return {"l", 0, 1};
        case StoreLocal: return {"l", 1, 0};
        case CallStatic:
        case NewInstance:
        case NewScriptObject: return {"kn", 0, 1};
        case CallInstanceStatic: return {"kn", 1, 1};
        case StoreStaticMember:
        case Cast:
        case NewArray:
        case IsType: return {"k", 1, 1};
        case CallInstanceDynamic: return {"kcn", 1, 1};
        case LoadMemberDynamic: return {"kc", 1, 1};
        case StoreMemberDynamic: return {"kc", 2, 1};
        case CallInstanceDynamicGeneric: return {"kkcn", 1, 1};
        case LoadScriptStaticField: return {"k2", 0, 1};
        case StoreScriptStaticField: return {"k2", 1, 1};
        case CallScriptStatic:
        case CallStaticDynamic: return {"kkcn", 0, 1};
        case CallScriptBase: return {"kkn", 1, 1};
        case BeginTry: return {"tol", 0, 0};
        case Throw:
        case Return: return {"", 1, 0, false};
        case IndexGet: return {"cn", 1, 1};
        case IndexSet: return {"cn", 2, 1};
        case MakeLambda: return {"k1n", 0, 1};
        case CallValue: return {"n", 1, 1};
        case ReturnVoid: return {"", 0, 0, false};
        case CopyRefArg: return {"1l", 0, 0};
        default: return {"", 2, 1};  // the operators with two operands
    }
}

constexpr auto kShapes = [] {
    std::array<Shape, std::size_t(OpCode::IsType) + 1> shapes;
    for (std::size_t op = 0; op < shapes.size(); op++) shapes[op] = ShapeOf(OpCode(op));
    return shapes;
}();

constexpr Shape kDebugShapes[] = {{"1ko1", 0, 1}, {"142ko1", 1, 1}, {"1", 1, 0},       {"142ko1", 2, 1},
                                  {"1", 2, 1},    {"1", 1, 0},      {"1", 2, 0, false}};

}  // namespace

const Shape* ShapeOf(std::span<const uint8_t> code) {
    if (code.empty() || code[0] >= kShapes.size()) return nullptr;
    if (OpCode(code[0]) != OpCode::Debug) return &kShapes[code[0]];
    return code.size() > 1 && code[1] < std::size(kDebugShapes) ? &kDebugShapes[code[1]] : nullptr;
}

}  // namespace game::scripting
