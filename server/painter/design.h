#pragma once

#include <string>

#include "server/painter/place_on_body.h"
#include "server/painter/prompt.h"
#include "server/painter/side_room.h"

namespace game::painter {

std::string Hex(Colour);  // as recipes write it: "#1658c8"

// The name as it is painted. If it is too long, it is cut after a whole word
std::string InLetters(std::string_view name, int most);

// Lets a design stray from its words as far as Job::creativity says. Gives the seed for it.
unsigned Loosen(Wish&, float creativity, unsigned seed);

// The lines of a truck recipe that paint it as it was wished: equal wishes and seeds give equal lines.
std::string DesignTruck(const Wish&, unsigned seed, SideRoom);

std::string DesignPicture(const Picture&, Face, engine::Vec2 middle, float height);
engine::Vec2 SizeOf(const Picture&, const Region&);  // the largest width and height with which it fits into the region

// Only what was wished there, to be laid over the paint that is there. Empty: the words name nothing.
std::string DesignChange(const Wish&, unsigned seed, const Region&);

// The same on a flat picture, whose sides run from -width to width and from 0 to 1.4.
std::string DesignFlat(const Wish&, unsigned seed, float width, bool withEmblem = true);

// Like DesignFlat, for the badge that a logo is cut to. It is square.
std::string DesignBadge(const Wish&, unsigned seed);

// Like DesignFlat, for a cloth that is cut to an outline: pictures and texts stay inside it.
std::string DesignCloth(const Wish&, unsigned seed, const std::vector<engine::Vec2>& outline);

}  // namespace game::painter
