#pragma once

#include "game/scripting/vm/program.h"

namespace game::scripting {

// The Debug instruction. After its DebugOp:
//     Enter     method name, type name or kNone, 1 if local 0 is a state machine    -> frame, or null without a debugger
//     Step      line (32), column (16), catch filter, locals or kNone, 1 if it can pause    frame -> task or null
//     Fault     as Step                                                           frame exception -> task or null
//     Decide    frame exception -> true to retry, false to skip; or throws
//     EndStep, Leave    frame ->                                        Unwind    frame exception -> throws
struct DebugResult {
    const uint8_t* code;
    StackSlot* top;
};
DebugResult RunDebugOp(const Chunk&, const uint8_t* operands, const StackSlot* locals, StackSlot* top);

struct DebugFrameTracker {
    // Makes a state machine's frame the thread's current one while the state machine runs.
    class Resumed {
    public:
        explicit Resumed(ScriptObject& machine);
        Resumed(const Resumed&) = delete;
        ~Resumed();

    private:
        StackSlot before_;
    };
};

}  // namespace game::scripting
