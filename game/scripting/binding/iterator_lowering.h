#pragma once

#include "game/scripting/syntax/declarations.h"

namespace game::scripting {

// Removes yield from top-level methods and the methods of top-level classes. A method becomes a stub that hands a generated
// class (__SM_Iter_...) to ScriptIteratorFactory.Create; if it yields inside a try, it runs at once and returns a list.
// Left for the emitter to refuse: a yield in any other member, and in a switch of a generated class.
struct IteratorLowering {
    static const CompilationUnit* Lower(SyntaxArena& arena, const CompilationUnit* unit);
};

}  // namespace game::scripting
