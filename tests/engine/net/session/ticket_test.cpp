#include "engine/net/session/ticket.h"

#include <gtest/gtest.h>

#include "tests/engine/app/session/ticket_maker.h"

namespace engine {
namespace {

TEST(TicketTest, IsGoodOnlyAsItWasSignedAndUntilItEnds) {
    const TicketMaker maker;
    const auto accountIn = [&](const std::string& ticket, double now = 99) {
        const auto read = ReadTicket(ticket, maker.PublicKey(), now);
        return read ? read->identity.account : "none";
    };
    const std::string anns = maker.Sign(R"({"id":"ann","until":100})"), bens = maker.Sign(R"({"id":"ben","until":100})");
    EXPECT_EQ(accountIn(anns), "ann");
    EXPECT_EQ(accountIn(anns, 101), "none") << "out of date";
    EXPECT_EQ(accountIn(bens.substr(0, bens.find('.')) + anns.substr(anns.find('.'))), "none") << "signed for Ann";
    for (const char* const odd : {R"({"id":"ann"})", R"({"id":"ann","until":"100"})", R"({"until":100})", R"(["id"])", ""})
        EXPECT_EQ(accountIn(maker.Sign(odd)), "none") << odd;
}

}  // namespace
}  // namespace engine
