#pragma once

#include <string>
#include <vector>

#include "engine/core/random.h"
#include "game/replay/director/cutting/direction.h"

namespace game::directing {

// Effects on the start, the horn, slow motion, the big moments and the finish, with room between them.
void AddSounds(Direction&);

// Gives sounds in random order. None is repeated before all were used.
class SoundBag {
public:
    explicit SoundBag(std::vector<std::string> all) : all_(std::move(all)) {}
    // `ratherNot`: a sound to avoid if there is another. Empty: the bag has none
    std::string Draw(engine::Random&, std::string_view ratherNot = {});

private:
    std::vector<std::string> all_, left_;
};

}  // namespace game::directing
