#pragma once

#include <string>
#include <vector>

#include "engine/core/random.h"
#include "game/replay/director/cutting/direction.h"

namespace game::directing {

// Effects on the start, the horn, slow motion, the big moments and the finish, with room between them.
void AddSounds(Direction&);

// Hands out all its sounds, shuffled, before one comes again.
class SoundBag {
public:
    explicit SoundBag(std::vector<std::string> all) : all_(std::move(all)) {}
    std::string Draw(engine::Random&, std::string_view ratherNot = {});  // empty: it has none

private:
    std::vector<std::string> all_, left_;
};

}  // namespace game::directing
