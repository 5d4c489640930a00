#pragma once

#include "game/editor/scopes/world_record.h"

namespace game {

// All that should stand once a world is put back to an earlier state. Plots go back, too, but what stands on one now stays there,
// and so does what has been built since where one was then. All else goes back to where it was, or goes if it wasn't there.
// `latest`: the last edit in the earlier state's frame. What hasn't been changed since then stood there as it does now, though
// the file that had it may be missing.
WorldTrees Restored(const WorldRecord& now, const WorldRecord& then, int64_t latest);

// What one player would have to change, so that this stands, and nothing else.
WorldTrees ChangesTo(const WorldTrees& wanted, const WorldRecord& now);

}  // namespace game
