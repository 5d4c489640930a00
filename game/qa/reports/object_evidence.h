#pragma once

#include <vector>

#include "game/framework/io/json.h"
#include "game/qa/reports/pending_file.h"

namespace engine {
class Object;
}

// What an exception was about, for people who were not there.
namespace game::ObjectEvidence {

Json::Map Tags(const engine::Object&);               // its name, its class and where it stands
ManagedPendingFile Describe(const engine::Object&);  // what its members hold at this moment, and what is around it

// From four sides; nothing of what has no shape. Takes as long as four frames, and must not run within one that is drawn.
std::vector<ManagedPendingFile> Photograph(const engine::Object&);

}  // namespace game::ObjectEvidence
