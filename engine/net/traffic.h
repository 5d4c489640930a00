#pragma once

// Counts the requests that wait for an answer. Any thread may call.
namespace engine::Traffic {

void Begins();
void Ends();        // call it when the reply has been posted
void Heard();       // call this when any server has answered
bool IsUnderWay();  // whether any request waits for its answer

// For tours, whose clock runs faster than that of the servers: stops each frame while requests are under way, but only for a
// moment, even if a server never answers.
void Await();

}  // namespace engine::Traffic
