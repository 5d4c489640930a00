#pragma once

#include <vector>

#include "game/framework/io/json.h"
#include "game/qa/reports/pending_file.h"

namespace engine {
class Object;
}

// Describes the object that an exception is about, for people who weren't there.
namespace game::ObjectEvidence {

Json::Map Tags(const engine::Object&);               // the object's name, class and position
ManagedPendingFile Describe(const engine::Object&);  // the present values of its members, and what is near it

// Takes pictures of the object from four sides; none if it has no shape. Takes as long as four frames, and must not run
// within one that is drawn.
std::vector<ManagedPendingFile> Photograph(const engine::Object&);

}  // namespace game::ObjectEvidence
