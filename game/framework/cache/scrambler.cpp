#include "game/framework/cache/scrambler.h"

#include <bit>
#include <cstdint>
#include <cstring>
#include <string>

using namespace engine;

namespace game {
namespace {

// Every scrambled file that lies on a player's disk depends on these two.
constexpr std::string_view kSalt = "gravelmaw.device.1";
constexpr uint64_t kSeedInsteadOfZero = 0x9e3779b97f4a7c15;

}  // namespace

Scrambler::Scrambler(std::string_view deviceId) : device_(Sha256Digest(AsBytes(std::string(kSalt).append(deviceId)))) {}

void Scrambler::Apply(std::span<std::byte> content, std::string_view key) const {
    const Digest digest = Sha256Digest(AsBytes(std::string(AsText(device_)).append(key)));
    uint64_t state;
    static_assert(std::endian::native == std::endian::little);
    std::memcpy(&state, digest.data(), sizeof state);
    if (state == 0) state = kSeedInsteadOfZero;

    for (std::byte& byte : content) {  // xorshift64*, whose top byte is the best
        state ^= state >> 12;
        state ^= state << 25;
        state ^= state >> 27;
        byte ^= std::byte((state * 0x2545f4914f6cdd1d) >> 56);
    }
}

}  // namespace game
