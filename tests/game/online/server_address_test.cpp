#include "game/online/backend/server_address.h"

#include <gtest/gtest.h>

namespace game {
namespace {

TEST(ServerAddressTest, IsReadAsPeopleTypeIt) {
    const struct {
        const char *typed, *root, *key, *text;
    } cases[] = {
        {"192.168.0.12", "https://192.168.0.12:7461", "", "192.168.0.12"},
        {"anna.local:8000", "https://anna.local:8000", "", "anna.local:8000"},
        {"club.example.org#9P1H8YAFBVVXRHPIW3CW", "https://club.example.org:7461", "9p1h8yafbvvxrhp1w3cw",
         "club.example.org#9p1h8yafbvvxrhp1w3cw"},
        {"10.0.0.1:8000#OoIlLuU", "https://10.0.0.1:8000", "00111vv", "10.0.0.1:8000#00111vv"},
        {"2001:db8::1#k", "https://[2001:db8::1]:7461", "k", "2001:db8::1#k"},
        {"[fe80::1%eth0]", "https://[fe80::1%eth0]:7461", "", "fe80::1%eth0"},
        {"[2001:db8::1]:8000#k", "https://[2001:db8::1]:8000", "k", "[2001:db8::1]:8000#k"},
        {"https://club.example.org/", "https://club.example.org", "", "https://club.example.org"},
        {"#", "https://:7461", "", ""},
    };
    for (const auto& [typed, root, key, text] : cases) {
        const ServerAddress address = ServerAddress::Typed(typed);
        EXPECT_EQ(address.root, root);
        EXPECT_EQ(address.key, key) << typed;
        EXPECT_EQ(address.Text(), text);
    }
}

TEST(ServerAddressTest, ShowsWhereItLeads) {
    const struct {
        std::string typed, shown;
    } cases[] = {
        {"192.168.0.12#k", "192.168.0.12"},
        {"Anna.local:8000", "anna.local:8000"},
        {"2001:db8::1", "2001:db8::1"},
        {"192.168.0.12@friend.test", "friend.test"},
        {"friend.test/192.168.0.12", "friend.test:443"},
        {"https://192.168.0.12:x@Friend.test/192.168.0.12", "https://friend.test"},
        {"192.168.0.12." + std::string(60, 'x') + ".friend.test", "…" + std::string(48, 'x') + ".friend.test"},
    };
    for (const auto& [typed, shown] : cases) EXPECT_EQ(ServerAddress::Typed(typed).Shown(), shown);
}

// own_key.test.js has the same, since players type what the server prints.
TEST(ServerAddressTest, AKeyHasTheLettersThatTheServerPrints) {
    EXPECT_EQ(KeyInLetters("sha256//TYMUeU9e99xGweDZzuLltjmkooEIn4/VVOw3uhq1PHk="), "9p1h8yafbvvxrhp1w3cw");
    for (const char* none : {"", "192.168.0.12:7461", "sha256//TYMU"}) EXPECT_EQ(KeyInLetters(none), "") << none;
}

}  // namespace
}  // namespace game
