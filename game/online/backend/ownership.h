#pragma once

#include <string>
#include <string_view>

// Whose is what this machine keeps? Careers with their championships, saved games, replays and films note an owner, and all of
// them ask here.
//
// What was made without an account belongs to the machine, and whoever plays here sees it. What was made with an account
// belongs to that account. It is in sight until its player signs out, whether or not a server answers.
namespace game::Ownership {

inline constexpr const char* kMachine = "guest";  // as it is stored

std::string Player();                    // owns what is made now: the id of an account, or kMachine
bool IsInSight(std::string_view owner);  // of whoever plays now

// Whoever makes an account here takes along a copy of what they made without one. Visitors, who only sign in, don't.
bool SignedUpHere();
void NoteSignUp();  // the account that is signed in now is a new one

// The account that was in use here before the present one, if nobody signed out of it: its session has expired, or its server is
// gone. Its player may have signed up anew.
std::string Abandoned();

}  // namespace game::Ownership
