#pragma once

#include <functional>
#include <string>

#include "engine/core/task.h"
#include "engine/net/web.h"

// Whoever has a player's session is in their account, and what a server says of itself anybody can say: an address may lead to
// another machine than yesterday, and a friend's server may claim to be the one at home. So a session that was kept only goes to a
// server that has proved that it knows it. It never sees the session for that. While the game runs, the machine may sleep and wake
// up in another house, so a server that was silent for a while proves it again. Whoever logs in leaves an older session behind,
// and waits for none.
namespace game::SessionProof {

// Stored: this server can give a proof. Older ones can't, and are believed at the address where they gave the session.
inline constexpr const char* kProves = "ServerProves";
// Stored: it also knows its own address in the house, which servers behind a proxy don't.
inline constexpr const char* kKnowsPlace = "ServerKnowsPlace";
// Stored: since the player signed in, it has seen a question come from the game's own address, and must do so again. Where
// addresses are changed on the way, it never does.
inline constexpr const char* kSeesGame = "ServerSeesGame";
// Stored: the game's own address at which the player trusts whoever passes its questions on
inline constexpr const char* kTrustedAt = "TrustedAt";

struct Session {
    std::string player, token;
    std::string address;     // see PlaceOfProof; empty: the proof holds for a server anywhere
    bool hasMoved = false;   // it isn't where it was when it gave the session
    bool isHidden = false;   // it has just given it, and doesn't know its own address, as behind a proxy
    bool hasWaited = false;  // see SessionsElsewhere
};

// The session was kept from an earlier start. `decided` hears whether the server knows it.
void Need(Session, std::function<void(bool isKnown)> decided);
bool IsNeeded();  // the server hasn't answered yet
void Forget();    // the game connects to another server

// Where the server has to be for the proof to hold, such as "192.168.0.12:7461". Empty: anywhere, unless its name turns out to lead
// to an address that each house gives to a machine of its own. Then the proof has to be for that address.
std::string PlaceOfProof(bool hasMoved);

// Every request awaits this before it is sent, and before it is sent again. Throws BackendFault if the server can't be asked now,
// or if it is another one than that which gave this session. Empty: the request has no session, and waits for nothing.
engine::Task<> Settled(std::string session);
void NoteAnswer(bool hasCome);  // to what was sent after that
// For what goes out while a proof is still needed: with the machine's id, another server could keep its player out, by wrong
// passwords.
void HideMachine(engine::WebRequest&);

// What is sent with this session connects only where the server has proved that it knows it: the name may lead elsewhere by now,
// or to several machines. Empty: it hasn't proved it. See WebRequest::at.
std::string ProvedAt(const std::string& session);

}  // namespace game::SessionProof
