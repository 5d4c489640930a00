#pragma once

#include <string>

#include "server/painter/place_on_body.h"
#include "server/painter/prompt.h"
#include "server/painter/side_room.h"

namespace game::painter {

std::string Hex(Colour);  // in the form that recipes use: "#1658c8"

// The name as it is painted. If it is too long, it is cut after a whole word
std::string InLetters(std::string_view name, int most);

// Changes a design at random, more with a higher Job::creativity. Returns the seed for it.
unsigned Loosen(Wish&, float creativity, unsigned seed);

// Returns the lines of a truck recipe that paint what the prompt asks for. The same wish and seed always give the same
// lines.
std::string DesignTruck(const Wish&, unsigned seed, SideRoom);

std::string DesignPicture(const Picture&, Face, engine::Vec2 middle, float height);
// The largest width and height at which the picture fits into the region.
engine::Vec2 SizeOf(const Picture&, const Region&);

// The lines for a change of one region, to be painted over the present paint. Empty: the prompt names nothing that can be
// painted.
std::string DesignChange(const Wish&, unsigned seed, const Region&);

// Like DesignTruck, for a flat picture, whose coordinates run from -width to width and from 0 to 1.4.
std::string DesignFlat(const Wish&, unsigned seed, float width, bool withEmblem = true);

// Like DesignFlat, for a logo, which is cut out in the form of a badge. It is square.
std::string DesignBadge(const Wish&, unsigned seed);

// Like DesignFlat, for a flag that is cut to an outline: pictures and texts stay inside it.
std::string DesignCloth(const Wish&, unsigned seed, const std::vector<engine::Vec2>& outline);

}  // namespace game::painter
