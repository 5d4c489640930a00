#include <algorithm>

#include "game/scripting/bytecode/chunk_builder.h"
#include "game/scripting/bytecode/linker.h"
#include "game/scripting/bytecode/shape.h"

namespace game::scripting {
namespace {

class Verifier {
public:
    explicit Verifier(Chunk& chunk) : chunk_(chunk), reached_(chunk.code.size()) {}

    bool Run() {
        Reach(0, {0, 0});
        while (sound_ && !open_.empty()) {
            const std::size_t at = open_.back();
            open_.pop_back();
            Step(at);
        }
        return sound_;
    }

    // The depth of the stack before each instruction. -1: nothing leads there.
    std::vector<int> StackDepths() const {
        std::vector<int> depths;
        for (const Depths& each : reached_) depths.push_back(each.stack);
        return depths;
    }

private:
    struct Depths {
        int stack = -1, tries = 0;
        bool operator==(const Depths&) const = default;
    };

    void Step(std::size_t at) {
        Depths depths = reached_[at];
        const Shape* const known = ShapeOf(std::span(chunk_.code).subspan(at));
        if (!Require(known)) return;
        const Shape shape = *known;
        const OpCode op = OpCode(chunk_.code[at++]);

        int count = 0;
        std::optional<std::size_t> target;
        for (const char operand : shape.operands) {
            const uint64_t value = Take(at, Shape::SizeOf(operand));
            if (operand == 'n') count = int(value);
            if (operand == 't') target = value;
            if (operand == 'k' || (operand == 'o' && value != kNone)) Require(value < chunk_.constants.size());
            if (operand == 'l') Require(value < uint64_t(chunk_.localCount));
            if (operand == 'c') Require(value < chunk_.caches.size());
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
        if (Require(at + size <= chunk_.code.size())) std::memcpy(&value, &chunk_.code[at], size);
        at += size;
        return value;
    }

    void Reach(std::size_t at, Depths depths) {
        if (!Require(at < reached_.size())) return;
        chunk_.maxStack = std::max(chunk_.maxStack, depths.stack);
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

bool Verify(Chunk& chunk) {
    Verifier verifier(chunk);
    if (!verifier.Run()) return false;
    Link(chunk, verifier.StackDepths());
    return true;
}

}  // namespace game::scripting
