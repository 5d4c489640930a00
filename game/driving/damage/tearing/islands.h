#pragma once

#include <cstddef>
#include <cstdint>
#include <numeric>
#include <vector>

namespace game {

// Which corners of a mesh hang together. Each island is known by one of its corners.
class Islands {
public:
    explicit Islands(std::size_t corners) : parent_(corners) { std::iota(parent_.begin(), parent_.end(), 0u); }

    uint32_t Find(uint32_t corner) {
        while (parent_[corner] != corner) corner = parent_[corner] = parent_[parent_[corner]];
        return corner;
    }
    void Union(uint32_t stays, uint32_t joins) {
        const uint32_t root = Find(stays);
        parent_[Find(joins)] = root;
    }

private:
    std::vector<uint32_t> parent_;
};

}  // namespace game
