#include <LinearMath/btAlignedAllocator.h>

#include <cstddef>
#include <memory_resource>

// Bullet asks for a few small pieces of memory whenever two bodies come near each other. They come from pools, so that a
// step needs no heap. The sanitizers look into the heap, and get it.
#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)
namespace engine {
namespace {

// Room for the size of the piece, which Bullet doesn't tell when it frees memory
constexpr std::size_t kHeader = alignof(std::max_align_t);
static_assert(kHeader == 16, "as much as Bullet ever wants");

std::pmr::synchronized_pool_resource& Pools() {  // meshes are baked on other threads
    static auto& pools =
        *new std::pmr::synchronized_pool_resource({.max_blocks_per_chunk = 256, .largest_required_pool_block = 4096});
    return pools;
}

void* Allocate(std::size_t size, int) {
    auto* const block = static_cast<std::byte*>(Pools().allocate(size + kHeader, kHeader));
    *reinterpret_cast<std::size_t*>(block) = size;
    return block + kHeader;
}

void Free(void* memory) {
    if (!memory) return;
    std::byte* const block = static_cast<std::byte*>(memory) - kHeader;
    Pools().deallocate(block, *reinterpret_cast<std::size_t*>(block) + kHeader, kHeader);
}

// Before anything else asks Bullet for memory: what came from the heap could not go back to the pools.
const bool installed = (btAlignedAllocSetCustomAligned(&Allocate, &Free), true);

}  // namespace
}  // namespace engine
#endif
