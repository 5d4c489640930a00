// Tests all code that reads data from strangers with random data: it must return something valid, or an error.
#include <gtest/gtest.h>

#include "engine/net/base64.h"
#include "engine/net/session/address_proof.h"
#include "engine/net/session/link.h"
#include "engine/net/session/ticket.h"
#include "tests/chance.h"
#include "tests/engine/app/session/ticket_maker.h"

namespace engine {
namespace {

using namespace wire;

Bytes Noise(std::mt19937& random) {
    Bytes noise(random() % 200);
    const unsigned most = random() % 2 ? 256 : 8;
    for (std::byte& byte : noise) byte = std::byte(random() % most);
    return noise;
}

void Read(const Bytes& packet, unsigned as) {
    Reader in(packet);
    if (as == 0) EXPECT_LE(in.Info().properties.size(), kMostProperties);
    if (as == 1) EXPECT_LE(Birth::Read(in).path.size(), kLongestPath);
    if (as == 2) EXPECT_LE(Call::Read(in).arguments.size(), packet.size());
    if (as == 3) EXPECT_LE(WordTable::ReadAll(in).size(), packet.size());
    if (as == 4) WordTable({1}, {1, 2, 3}).ReadChanges(in, [](std::size_t index, uint32_t) { EXPECT_LT(index, 3u); });
    Link link([](bool, Span) {});
    if (as == 5 && link.Open(in))
        while (const auto message = link.Next(in)) EXPECT_LE(message->topic, kLastTopic);
}

TEST(ReadersTest, ByChanceNothingIsReadThatIsNotThere) {
    const TicketMaker maker;
    const std::string ticket = maker.Sign(R"({"id":"anna","name":"Anna","until":1e11})");
    ByChance(10'000, [&](std::mt19937& random) {
        Bytes noise = Noise(random);
        try {
            Read(noise, random() % 6);
        } catch (const BrokenPacket&) {
        }
        FromBase64(AsText(noise)), FromBase64Url(AsText(noise));

        std::string forged = ticket;
        forged[random() % forged.size()] = char(random());
        if (const auto read = ReadTicket(forged, maker.PublicKey(), 0)) EXPECT_EQ(read->identity.account, "anna");
        const std::string odd = R"({"id":"anna","until":1e11,"leads":)" + std::string(AsText(noise)) + "}";
        ReadTicket(maker.Sign(odd), maker.PublicKey(), 0);

        const auto text = reinterpret_cast<char*>(noise.data());
        if (noise.size() > 2 && random() % 2) noise[0] = noise[1] = std::byte(0xFF);
        if (char* const number = AddressProof::NumberIn(text, noise.size())) AddressProof::WriteNumber(number, 7);
        AddressProof::ReadAnswer({text, noise.size()});
    });
}

}  // namespace
}  // namespace engine
