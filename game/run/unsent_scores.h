#pragma once

#include <string>

#include "game/data/records/waiting.h"
#include "game/replay/recording/replay_recording.h"

// Scores for the boards of published levels and of free roam's events. Each lies in the save store until the server has it, also
// if the program ends meanwhile, and goes there only for the player who drove it.
namespace game::UnsentScores {

// The account for which runs count now, even if its session has ended since the start. Empty: nobody's
std::string Driver();

// `score` needs no id, user or time: it is the driver's, and was reached just now. Others watch the recording beside it.
engine::Task<> Post(GameEntities::KeptScore score, ReplayRecording::Shared recording = {});

engine::Task<bool> SendAll(std::string user);  // what still waits. False: the server can't be reached

}  // namespace game::UnsentScores
