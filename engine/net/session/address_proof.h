#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Whoever writes a false address on their packets never sees an answer. So before a relay keeps a place for a game, the game
// must name a number that the relay has sent to its address. The relay remembers none of them: each follows from the address,
// the time and a secret of this process, so a flood of questions fills nothing. An answer is no longer than its question.
namespace engine::AddressProof {

std::string_view Question();
std::optional<uint32_t> ReadAnswer(std::string_view packet);  // nothing: the packet is no such answer

// For the relay. An `address` can be any text that identifies it, such as that of TextOf.
std::string TextOf(uint32_t ipv4, uint16_t port);
std::vector<char> Answer(std::string_view address);
bool IsRight(uint32_t number, std::string_view address);  // valid for at least a minute

// Where a request to connect holds the number, as the library below sessions lays it out. nullptr: the packet is no such
// request.
char* NumberIn(char* packet, std::size_t size);
uint32_t ReadNumber(const char* at);
void WriteNumber(char* at, uint32_t number);
uint32_t NumberFor(std::string_view address);

}  // namespace engine::AddressProof
