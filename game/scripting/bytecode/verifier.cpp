#include <algorithm>
#include <string_view>

#include "game/scripting/bytecode/chunk_builder.h"

namespace VYRGames::Scripting::VirtualMachine {
namespace {

// Operands: k a constant, o one or none, l a local, c a cache, t a target, n a count of further values to take,
// 1 2 4 8 so many plain bytes.
struct Shape {
    std::string_view operands;
    int takes, gives;
    bool goesOn = true;
};

Shape ShapeOf(OpCode op) {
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
        case BitNot: return {"", 1, 1};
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

constexpr Shape kDebugShapes[] = {{"1ko1", 0, 1}, {"142ko1", 1, 1}, {"1", 1, 0},       {"142ko1", 2, 1},
                                  {"1", 2, 1},    {"1", 1, 0},      {"1", 2, 0, false}};

class Verifier {
public:
    explicit Verifier(Chunk& chunk) : chunk_(chunk), reached_(chunk.Code.size()) {}

    bool Run() {
        Reach(0, {0, 0});
        while (sound_ && !open_.empty()) {
            const std::size_t at = open_.back();
            open_.pop_back();
            Step(at);
        }
        return sound_;
    }

private:
    struct Depths {
        int stack = -1, tries = 0;
        bool operator==(const Depths&) const = default;
    };

    void Step(std::size_t at) {
        Depths depths = reached_[at];
        const OpCode op = OpCode(chunk_.Code[at++]);
        if (!Require(op <= OpCode::IsType)) return;
        if (op == OpCode::Debug && !Require(at < chunk_.Code.size() && chunk_.Code[at] < std::size(kDebugShapes))) return;
        const Shape shape = op == OpCode::Debug ? kDebugShapes[chunk_.Code[at]] : ShapeOf(op);

        int count = 0;
        std::optional<std::size_t> target;
        for (const char operand : shape.operands) {
            const uint64_t value = Take(at, operand == 'n' ? 1 : operand == 't' ? 4 : operand <= '8' ? operand - '0' : 2);
            if (operand == 'n') count = int(value);
            if (operand == 't') target = value;
            if (operand == 'k' || (operand == 'o' && value != kNone)) Require(value < chunk_.Constants.size());
            if (operand == 'l') Require(value < uint64_t(chunk_.LocalCount));
            if (operand == 'c') Require(value < chunk_.Caches.size());
        }

        depths.stack -= shape.takes + count;
        Require(depths.stack >= 0 && (op != OpCode::BeginTry || depths.stack == 0));
        depths.stack += shape.gives + (op == OpCode::DupN ? 2 * count : 0);
        if (target) Reach(*target, op == OpCode::BeginTry ? Depths{1, depths.tries} : depths);
        depths.tries += (op == OpCode::BeginTry) - (op == OpCode::EndTry);
        Require(depths.tries >= 0);
        if (shape.goesOn) Reach(at, depths);
    }

    uint64_t Take(std::size_t& at, std::size_t size) {
        uint64_t value = 0;
        if (Require(at + size <= chunk_.Code.size())) std::memcpy(&value, &chunk_.Code[at], size);
        at += size;
        return value;
    }

    void Reach(std::size_t at, Depths depths) {
        if (!Require(at < reached_.size())) return;
        chunk_.MaxStack = std::max(chunk_.MaxStack, depths.stack);
        if (reached_[at].stack >= 0) Require(reached_[at] == depths);
        else reached_[at] = depths, open_.push_back(at);
    }

    bool Require(bool holds) { return sound_ = sound_ && holds; }

    Chunk& chunk_;
    std::vector<Depths> reached_;
    std::vector<std::size_t> open_;
    bool sound_ = true;
};

}  // namespace

bool Verify(Chunk& chunk) { return Verifier(chunk).Run(); }

}  // namespace VYRGames::Scripting::VirtualMachine
