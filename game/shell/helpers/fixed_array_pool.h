#pragma once

#include <cstddef>
#include <map>
#include <mutex>
#include <type_traits>
#include <vector>

namespace game {

// Keeps large arrays for whoever next needs one of exactly that length: four of a length, 32 MiB in all, and none when the
// machine runs short of memory. Any thread.
class FixedArrayPool {
public:
    template <class T> static std::vector<T> Get(std::size_t length) {  // gives an array full of zeros
        std::vector<T> array;
        {
            const std::lock_guard lock(sync_);
            if (auto kept = Buckets<T>().extract(length)) {
                array = std::move(kept.mapped());
                retainedBytes_ -= Cost<T>(array.capacity());
            }
        }
        array.assign(length, T{});
        return array;
    }

    template <class T> static void Release(std::vector<T> array) {
        const std::lock_guard lock(sync_);
        const std::size_t length = array.size(), cost = Cost<T>(array.capacity());
        if (length == 0 || retainedBytes_ + cost > kMostBytes || Buckets<T>().count(length) >= kMostOfALength) return;
        Buckets<T>().emplace(length, std::move(array));
        retainedBytes_ += cost;
    }

    static void Clear();
    static std::size_t RetainedBytes();

private:
    static constexpr std::size_t kMostBytes = 32 << 20, kMostOfALength = 4;

    template <class T> static constexpr std::size_t Cost(std::size_t length) { return length * sizeof(T) + 24; }

    template <class T> static auto& Buckets() {  // only call it under the lock
        static_assert(std::is_trivially_copyable_v<T>);
        static std::multimap<std::size_t, std::vector<T>> byLength;
        [[maybe_unused]] static const bool known = (clearBuckets_.push_back([] { byLength.clear(); }), true);
        return byLength;
    }

    static inline std::mutex sync_;
    static inline std::size_t retainedBytes_ = 0;
    static inline std::vector<void (*)()> clearBuckets_;
};

}  // namespace game
