#pragma once

struct _ENetHost;

namespace engine {

// The library below sessions keeps whatever comes too early, in lists that it searches for each message. A stranger who leaves out
// the first of thousands could hold up a relay with a few packets. So the relay cuts a packet where it goes on with what no game
// sends, before the library reads it. An honest game that is cut off there by a bad line sends it again.
void CutOddMessages(_ENetHost&);

}  // namespace engine
