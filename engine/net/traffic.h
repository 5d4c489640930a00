#pragma once

// The requests that are on their way. Any thread may call.
namespace engine::Traffic {

void Begins();
void Ends();   // its reply has been posted
void Heard();  // from a server, whatever it said

// For tours, whose clock would outrun that of the servers: holds each of their frames while requests are on their way, but
// only for a moment, and no longer for a server that never answers.
void Await();

}  // namespace engine::Traffic
