#pragma once

namespace game {

// For the Describe of a type: the lists that its members give reach scripts as a List<T>, and not as arrays.
struct GivesLists {};

}  // namespace game
