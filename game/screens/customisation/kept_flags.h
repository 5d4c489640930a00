#pragma once

#include <string>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/render/texture.h"

// The pictures of generated flags stay on this machine: a truck flies them without a connection, too.
namespace game::KeptFlags {

// Where the two sides of the cloth lie on the picture.
struct Sides {
    engine::Vec4 front{0, 0.5f, 1, 0.5f}, back{0, 0, 1, 0.5f};  // each side has one half, unless the backend says otherwise
    bool told = false;
};

bool IsSure(const std::string& eventId);  // see Downloads
// null: the picture isn't stored, or can't be read
engine::Task<engine::Ref<engine::Texture>> Load(std::string eventId, engine::Cancel);
Sides SidesOf(const std::string& eventId);

engine::Task<> Keep(std::string eventId);  // stores a picture that has just been downloaded
void KeepSides(const std::string& eventId, const Sides&);

}  // namespace game::KeptFlags
