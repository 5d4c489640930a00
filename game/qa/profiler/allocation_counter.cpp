#include "game/qa/profiler/allocation_counter.h"

#include <cstdlib>
#include <new>

// Weak, so that test programs which count for themselves can replace them.
#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)
[[gnu::weak]] void* operator new(std::size_t size) {
    game::allocationsOfThread++, game::allocatedByThread += int64_t(size);
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
[[gnu::weak]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::weak]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
#endif
