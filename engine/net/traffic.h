#pragma once

// Counts the requests that wait for an answer. Any thread may call.
namespace engine::Traffic {

void Begins();
void Ends();   // its reply has been posted
void Heard();  // call this when any server has answered

// For tours, whose clock would outrun that of the servers: holds each of their frames while requests are on their way, but
// only for a moment, and no longer for a server that never answers.
void Await();

}  // namespace engine::Traffic
