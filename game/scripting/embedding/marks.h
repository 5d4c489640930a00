#pragma once

namespace game {

// Mark it in a type's Describe: lists that its members return reach scripts as List<T>, not as arrays.
struct GivesLists {};

}  // namespace game
