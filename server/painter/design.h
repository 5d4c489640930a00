#pragma once

#include <string>

#include "server/painter/place_on_body.h"
#include "server/painter/prompt.h"
#include "server/painter/side_room.h"

namespace game::painter {

std::string Hex(Colour);  // as recipes write it: "#1658c8"

std::string InLetters(std::string_view name, int most);  // as it is painted. A long one ends with a whole word

// Lets a design stray from its words as far as Job::creativity says. Gives the seed for it.
unsigned Loosen(Wish&, float creativity, unsigned seed);

// The lines of a truck recipe that paint it as it was wished: equal wishes and seeds give equal lines.
std::string DesignTruck(const Wish&, unsigned seed, SideRoom);

std::string DesignPicture(const Picture&, Face, engine::Vec2 middle, float height);
engine::Vec2 SizeOf(const Picture&, const Region&);  // as large as it fits: its width and height

// Only what was wished there, to be laid over the paint that is there. Empty: the words name nothing.
std::string DesignChange(const Wish&, unsigned seed, const Region&);

// The same on a flat picture, whose sides run from -width to width and from 0 to 1.4.
std::string DesignFlat(const Wish&, unsigned seed, float width, bool withEmblem = true);

// The same for the badge that a logo is cut to, which is as wide as high.
std::string DesignBadge(const Wish&, unsigned seed);

// The same for a cloth that is cut to an outline: what is to be seen or read stays whole.
std::string DesignCloth(const Wish&, unsigned seed, const std::vector<engine::Vec2>& outline);

}  // namespace game::painter
