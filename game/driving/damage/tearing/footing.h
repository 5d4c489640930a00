#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace game {

class DentedMesh;

// What the small things of one mesh sit on: the corners of another around them. Lamps, horns and panes stay as long as enough
// of those are left, or what they are screwed on does.
class Footing {
public:
    Footing(DentedMesh& fittings, const DentedMesh& body);

    std::vector<uint8_t> Lost(std::span<const uint8_t> destroyed) const;  // of each corner of the fittings

private:
    DentedMesh& fittings_;
    std::vector<std::vector<uint32_t>> holders_;  // of each fragment: corners of the body. Empty: it sits on something else
};

}  // namespace game
