#pragma once

#include <atomic>
#include <cstdlib>
#include <new>

// Counts what a test program takes from the heap. It replaces `new` for the whole program, so only one of its files may
// include this. Sanitizers count for themselves: COUNTS_ALLOCATIONS is not defined then.
#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)
#define COUNTS_ALLOCATIONS

static std::atomic<int> allocations = 0;

void* operator new(std::size_t size) {
    allocations++;
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

#endif
