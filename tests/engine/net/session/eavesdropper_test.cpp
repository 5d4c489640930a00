// Eve has read all that went over the line, and tries to get in with it.
#include <gtest/gtest.h>

#include "engine/net/base64.h"
#include "tests/engine/app/session/ticket_maker.h"
#include "tests/engine/net/session/callers.h"

namespace engine {
namespace {

using wire::Topic;
using wire::Writer;

class EavesdropperTest : public testing::Test {
protected:
    std::string Ticket(const std::string& id, const SessionKey* key, const std::string& more = "") const {
        const std::string named = key ? R"(,"key":")" + ToBase64(key->Public()) + '"' : "";
        return maker_.Sign(R"({"id":")" + id + R"(","name":"x","until":1e11)" + named + more + "}");
    }
    // Says hello and, if the relay asks, this.
    bool GetsIn(const Callers::Wish& wish, const Bytes& answer) {
        const int eve = all_.Call("99.9.9.9");
        all_.Say(eve, Topic::Hello, all_.Hello(wish));
        if (!all_.callers.at(eve).question.empty()) all_.Say(eve, Topic::Answer, Writer().Data(answer));
        all_.AgreeToAll();
        return all_.IsSeated(eve);
    }
    std::string Role(int who) const { return all_.callers.at(host_).roles.at(all_.callers.at(who).player); }

    const TicketMaker maker_;
    const SessionKey annas_, eves_;
    Callers all_{{.ticketKey = maker_.PublicKey(), .guests = true}};
    const int host_ = all_.Join({.name = "", .ticket = Ticket("ben", nullptr)}, "10.0.0.1");
    const std::string match_ = all_.callers.at(host_).room.name;
};

TEST_F(EavesdropperTest, NeitherTicketsNorKeysLetHerIn) {
    const Callers::Wish annasWish{
        .name = match_, .mayCreate = false, .ticket = Ticket("anna", &annas_, R"(,"role":"admin")"), .signer = &annas_};
    int anna = all_.Join(annasWish, "10.0.0.2");
    ASSERT_TRUE(all_.IsSeated(anna));
    const Bytes heard = annas_.Sign(AnswerTo(all_.callers.at(anna).question, all_.Hello(annasWish).bytes));

    const auto with = [&](const SessionKey* signer, std::string key, std::string ticket) {
        return Callers::Wish{
            .name = match_, .key = std::move(key), .mayCreate = false, .ticket = std::move(ticket), .signer = signer};
    };
    const auto tryAll = [&] {
        for (const std::string& ticket : {annasWish.ticket, std::string()}) {
            EXPECT_FALSE(GetsIn(with(&annas_, "", ticket), heard)) << "with an answer that she has heard";
            EXPECT_FALSE(GetsIn(with(&annas_, "", ticket), {}));
            EXPECT_FALSE(GetsIn(with(&annas_, "", ticket), eves_.Sign(AsBytes("anything"))));
        }
        EXPECT_FALSE(all_.IsSeated(all_.Join(with(&eves_, "", annasWish.ticket), "99.9.9.9"))) << "with a key of her own";
        for (const char* const key : {"", "0123456789abcdef"})
            EXPECT_FALSE(GetsIn(with(nullptr, key, annasWish.ticket), {})) << "like an older game";
    };
    tryAll();
    EXPECT_TRUE(all_.IsSeated(anna)) << "and she disturbs nobody";

    all_.HangUp(anna);
    tryAll();
    anna = all_.Join(with(&annas_, "", ""), "10.0.0.7");
    ASSERT_TRUE(all_.IsSeated(anna)) << "from another address, while the backend is away";
    EXPECT_EQ(Role(anna), "admin");
}

// A relay that Anna visits can pass a question on to her.
TEST_F(EavesdropperTest, AnAnswerOpensOnlyWhatThePlayerHasAskedFor) {
    const std::string ticket = Ticket("anna", &annas_);
    const Callers::Wish annas{.name = "at Eve's", .ticket = ticket, .signer = &annas_},
        eves{.name = match_, .mayCreate = false, .ticket = ticket, .signer = &annas_};
    const int eve = all_.Call("99.9.9.9");
    all_.Say(eve, Topic::Hello, all_.Hello(eves));
    const Bytes& question = all_.callers.at(eve).question;
    all_.Say(eve, Topic::Answer, Writer().Data(annas_.Sign(AnswerTo(question, all_.Hello(annas).bytes))));
    EXPECT_EQ(all_.callers.at(eve).end, EndReason::AuthenticationFailed);
}

TEST_F(EavesdropperTest, OlderGamesAndGuestsGetInAndComeBackAsEver) {
    const SessionKey guests;
    const struct {
        const char* who;
        Callers::Wish wish;
        std::string role;
    } kCases[] = {
        {"an older game", {.key = "0123456789abcdef", .ticket = Ticket("carl", nullptr, R"(,"role":"admin")")}, "admin"},
        {"a new game with an older backend", {.ticket = Ticket("dora", nullptr), .signer = &annas_}, ""},
        {"a guest", {.signer = &guests}, "guest"},
        {"a guest with an older game", {.key = "fedcba9876543210"}, "guest"},
    };
    for (const auto& [who, wish, role] : kCases) {
        Callers::Wish comes = wish;
        comes.name = match_, comes.mayCreate = false;
        const int first = all_.Join(comes, "10.0.0.2");
        ASSERT_TRUE(all_.IsSeated(first)) << who;
        all_.Say(host_, Topic::Session, Writer().Number(0).Properties({}));
        comes.ticket = "";
        const int again = all_.Join(comes, "10.0.0.3");
        EXPECT_TRUE(all_.IsSeated(again) && !all_.IsSeated(first)) << who;
        EXPECT_EQ(Role(again), role) << who;
        all_.Say(host_, Topic::Session, Writer().Number(1).Properties({}));
        all_.HangUp(again);
    }
}

}  // namespace
}  // namespace engine
