#pragma once

#include <cstddef>
#include <span>
#include <string_view>

#include "engine/assets/hash.h"

namespace game {

// Makes a cached file unreadable for other programs and on other machines. Anybody who reads this code can undo it.
class Scrambler {
public:
    Scrambler() = default;
    explicit Scrambler(std::string_view deviceId);

    // Scrambles, and brings back what was scrambled under the same key. Any thread.
    void Apply(std::span<std::byte> content, std::string_view key) const;

private:
    engine::Digest device_{};
};

}  // namespace game
