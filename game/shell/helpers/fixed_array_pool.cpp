#include "game/shell/helpers/fixed_array_pool.h"

#include "engine/core/lifecycle.h"
#include "game/framework/qa/snagwire.h"

using namespace engine;

namespace game {

void FixedArrayPool::Clear() {
    const std::lock_guard lock(sync_);
    for (const auto clear : clearBuckets_) clear();
    retainedBytes_ = 0;
}

std::size_t FixedArrayPool::RetainedBytes() {
    const std::lock_guard lock(sync_);
    return retainedBytes_;
}

static void OnLowMemory() {
    FixedArrayPool::Clear();
    Snagwire::MemoryMark("os: low memory");
}
static Subscription lowMemory;
static const StartupHook hook{Startup::Earliest, [] {
                                  FixedArrayPool::Clear();
                                  lowMemory = Lifecycle::LowMemory.Add(&OnLowMemory);
                              }};

}  // namespace game
