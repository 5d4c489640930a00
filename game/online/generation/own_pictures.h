#pragma once

// The player's own pictures are on each of their machines, and not only where somebody has looked at them.
namespace game::OwnPictures {

// Fetches, one by one in the background, what the player's things need and this machine lacks: see NeededFiles. Call it when more may
// be needed, and the player is signed in.
void Fetch();

}  // namespace game::OwnPictures
