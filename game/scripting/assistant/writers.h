#pragma once

#include "game/scripting/assistant/run.h"

// Operations that write files: in steps, with tools and the compiler, or all at once with one repair. They fill the run's
// files, explanation, notes and finished, or throw the reason why they can't.
namespace game::AiWriters {

void WritingLoop(AiRun&);  // also answers requests to explain a script
void SinglePass(AiRun&);

// Call it before the first turn: gets the script, and sees whether there is anything to fix. False: the run has ended.
bool Prepare(AiRun&, bool readsScript);

}  // namespace game::AiWriters
