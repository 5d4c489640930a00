#include <netinet/in.h>
#include <sys/socket.h>

#include "engine/assets/hash.h"
#include "engine/core/lifecycle.h"
#include "engine/net/parse/json.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/online/backend/registration.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

constexpr const char *kHome = "http://home.test:7461", *kElsewhere = "http://friend.test:7461", *kSession = "r:annas";

// Starts the game at one server after the other, like a player who visits friends.
class VisitsTest : public OnlineTest {
protected:
    struct Server {
        const char* address;
        std::string id;         // what it says of itself
        bool knows, isOlder;    // Anna's session; older servers can't prove that they do
        const char* from = "";  // where its name leads
        bool passesOn = false;  // what it is asked, to the server at home, which gives no proof for another one's address
        bool hangs = false;     // when it is asked for a proof: the question goes to its address
        bool seesGame = false;  // the question comes from where the game says that it is
    };

    void Visit(const Server& server) {
        answering_.End();
        Application::Stop();
        Application::Start({.content = {"content"},
                            .headless = true,
                            .pictures = false,
                            .firstScene = false,
                            .persistent = folder_,
                            .cache = folder_,
                            .made = std::filesystem::current_path() / "build/made"});
        TakeOver(server);
        ConnectTo(std::string(server.address) + "/parse", server.id);
        Run(0.5);
    }
    // From now on, this server answers instead of the last one.
    void TakeOver(const Server& server) {
        heard_.clear();
        answering_ = Web::Answer([this, server](const WebRequest& request) { return Answer(server, request); });
    }
    static void LogIn() { ParseAccountAPI::LogInAsync("anna", "hunter2", false).Forget(), Run(0.5); }
    bool HasHeard(std::string_view header, std::string_view value) const {
        return std::ranges::any_of(heard_, [&](const WebRequest& one) { return HeaderOf(one.headers, header) == value; });
    }
    static std::string Machine() { return Parse::Client::Stored("CurrentInstallation").Text(); }

    List<WebRequest> heard_;
    std::string given_ = kSession, account_ = "anna";  // at the next login

private:
    std::optional<WebReply> Answer(const Server& server, const WebRequest& request) {
        heard_.push_back(request);
        if (request.url.ends_with("/ProveSession") && server.hangs) return std::nullopt;
        std::string answer = R"({"objectId":")" + account_ + R"(","username":"Anna","sessionToken":")" + given_ + "\"}";
        if (request.url.ends_with("/LogInAsyncCaseInsensitive")) answer = R"({"result":")" + given_ + "\"}";
        else if (request.url.ends_with("/ProveSession") && server.isOlder)
            answer = R"({"code":141,"error":"Invalid function"})";
        else if (request.url.ends_with("/ProveSession"))
            answer = R"({"result":{"proof":")" + Proof(server, request) + "\"}}";
        else if (request.url.contains("/functions/")) answer = R"({"result":{}})";
        const bool isRefused = answer.contains("code");
        return WebReply{.end = isRefused ? WebEnd::ErrorStatus : WebEnd::Ok,
                        .status = isRefused ? 400 : 200,
                        .body = Bytes(AsBytes(answer).begin(), AsBytes(answer).end()),
                        .from = server.from};
    }
    std::string Proof(const Server& server, const WebRequest& request) const {
        const Parse::Data asked = Parse::ReadJson(AsText(request.body)).value;
        const bool gives = server.knows && !(server.passesOn && asked["address"].Text().contains(server.from));
        const std::string own = asked["from"].Text(),
                          key = server.seesGame && !own.empty() ? Sha256With(given_, own) : given_;
        return gives ? Sha256With(key, asked["question"].Text() + " " + asked["address"].Text()) : "guessed";
    }

    Subscription answering_;
};

TEST_F(VisitsTest, ASessionAndTheMachinesIdGoOnlyToTheServerThatHasThem) {
    const Server home{kHome, "home", true, false};
    const struct {
        const char* what;
        Server server;
        bool isHome;
    } cases[] = {
        {"the next day", home, true},
        {"another server", {kElsewhere, "friend", false, false}, false},
        {"one that claims to be the one at home", {kElsewhere, "home", false, false}, false},
        {"the same, and it says that it is too old for a proof", {kElsewhere, "home", false, true}, false},
        {"another one at the same address, in another house", {kHome, "home", false, false}, false},
        {"the same, and it says that it is too old for a proof", {kHome, "home", false, true}, false},
        {"the one from home has moved", {kElsewhere, "home", true, false}, true},
    };
    Visit(home), LogIn();
    const std::string machine = Machine();
    for (const auto& [what, server, isHome] : cases) {
        SCOPED_TRACE(what);
        Visit(server);
        EXPECT_EQ(HasHeard("X-Parse-Session-Token", kSession), isHome);
        EXPECT_EQ(ParseAccountAPI::User() != nullptr, isHome);
        if (server.address != kHome) EXPECT_EQ(HasHeard("X-Parse-Installation-Id", machine), isHome);
        Visit(server);  // also the next day
        EXPECT_EQ(HasHeard("X-Parse-Session-Token", kSession), isHome);
        Visit(home);
        EXPECT_EQ(Machine(), machine);
        EXPECT_TRUE(ParseAccountAPI::User()) << "she is still signed in at home";
        EXPECT_EQ(Ownership::ServerOf("anna"), "home.test:7461");
    }
}

TEST_F(VisitsTest, AnOlderServerIsBelievedAtItsOldAddress) {
    const Server home{kHome, "home", true, true};
    Visit(home), LogIn(), Visit(home);
    EXPECT_TRUE(HasHeard("X-Parse-Session-Token", kSession));
    EXPECT_TRUE(ParseAccountAPI::User());
}

// A machine in another house may have this address there, and pass the question on.
TEST_F(VisitsTest, AtAnAddressOfTheHouseTheProofIsForThatAddress) {
    const Server home{"http://192.168.0.12:7461", "home", true, false};
    Visit(home), LogIn(), Visit(home);
    const auto question =
        std::ranges::find_if(heard_, [](const WebRequest& one) { return one.url.ends_with("/ProveSession"); });
    ASSERT_NE(question, heard_.end());
    EXPECT_EQ(Parse::ReadJson(AsText(question->body)).value["address"].Text(), "192.168.0.12:7461");
    EXPECT_TRUE(ParseAccountAPI::User());
}

// A name such as "anna.local" means another machine in another house.
TEST_F(VisitsTest, ANameThatLeadsIntoAHouseNeedsAProofForTheAddressBehindIt) {
    const Server home{kHome, "home", true, false, "192.168.0.12"};
    Visit(home), LogIn();
    for (const char* const there : {"192.168.0.40", "100.64.0.40", "fd00::40", "fe80::40%wlan0"}) {
        SCOPED_TRACE(there);
        Visit({kHome, "home", true, false, there, true});
        EXPECT_FALSE(HasHeard("X-Parse-Session-Token", kSession));
        Visit(home);
        EXPECT_TRUE(HasHeard("X-Parse-Session-Token", kSession)) << "she is still signed in at home";
    }
    for (const WebRequest& one : heard_)
        if (!HeaderOf(one.headers, "X-Parse-Session-Token").empty())
            EXPECT_EQ(one.at, home.from) << "the name may lead elsewhere by now";
    Visit({kHome, "home", true, false, "203.0.113.7"});
    EXPECT_TRUE(HasHeard("X-Parse-Session-Token", kSession)) << "a server behind a router doesn't know its own address";
}

// A friend's machine may have the server's address in his house, and pass the question on by a VPN. So may an honest router.
TEST_F(VisitsTest, WhereAnotherMachinePassesQuestionsOnThePlayerIsAskedWhetherTheyTrustIt) {
    Server home{"http://127.0.0.1:7461", "home", true, false, "127.0.0.1"}, byAnother = home;
    home.seesGame = true;
    const auto hasSession = [&] { return HasHeard("X-Parse-Session-Token", kSession); };
    Visit(byAnother), LogIn(), Visit(byAnother);
    EXPECT_TRUE(hasSession()) << "addresses are always changed on the way there";
    Visit(home);
    EXPECT_TRUE(hasSession());
    Visit(byAnother);
    EXPECT_FALSE(hasSession());
    EXPECT_EQ(Popups("deny").size(), 1u);
    ParseAccountAPI::RefreshUser().Forget(), Run(0.5);
    EXPECT_FALSE(hasSession());
    EXPECT_TRUE(Popups().empty()) << "once is enough";
    EXPECT_TRUE(ParseAccountAPI::User()) << "she is still signed in at home";
    Visit(byAnother);
    EXPECT_EQ(Popups("confirm").size(), 1u);
    EXPECT_TRUE(hasSession());
    Visit(home), Visit(byAnother);
    EXPECT_TRUE(hasSession()) << "it is the router that she trusts";
}

// A game may run for days, on a machine that is carried to another house.
TEST_F(VisitsTest, AServerThatTakesOverTheAddressWhileTheGameRunsGetsNoSession) {
    const Server home{"http://192.168.0.12:7461", "home", true, false}, relay{home.address, "home", false, false};
    const auto ask = [] { ParseAccountAPI::RefreshUser().Forget(), Run(2); };
    const struct {
        const char* what;
        std::function<void()> happens;
    } cases[] = {
        {"nobody has asked for a while", [] { Run(11); }},
        {"the machine was asleep", [] { Lifecycle::Paused.Raise(true); }},
        {"nobody answered at that address",
         [&] {
             const auto silent = Web::Answer([](auto&) { return WebReply{.end = WebEnd::NoAnswer, .status = 0}; });
             ask();
         }},
    };
    for (const auto& [what, happens] : cases) {
        SCOPED_TRACE(what);
        Visit(home), LogIn();
        happens(), heard_.clear(), ask();
        EXPECT_TRUE(HasHeard("X-Parse-Session-Token", kSession)) << "it is still the same server";
        EXPECT_TRUE(ParseAccountAPI::User());
        happens(), TakeOver(relay), ask();
        EXPECT_FALSE(HasHeard("X-Parse-Session-Token", kSession));
        EXPECT_FALSE(heard_.empty());
    }
}

// The server no longer knows the session that has ended, and that says nothing about the new one.
TEST_F(VisitsTest, WhoeverSignsOutCanSignInAgainLater) {
    Visit({kHome, "home", true, false}), LogIn();
    ParseAccountAPI::LogoutAsync().Forget(), Run(0.5);
    TakeOver({kHome, "home", false, false});
    Run(11);
    given_ = "r:new";
    LogIn();
    EXPECT_TRUE(ParseAccountAPI::User());
    EXPECT_TRUE(HasHeard("X-Parse-Session-Token", given_));
}

TEST_F(VisitsTest, WhoeverSignsInAgainAfterTheirSessionHasEndedStaysSo) {
    const Server home{kHome, "home", true, false};
    Visit(home), LogIn();
    Visit({kHome, "home", false, false});
    EXPECT_FALSE(ParseAccountAPI::User());
    given_ = "r:new";
    TakeOver(home), LogIn();
    Run(11), heard_.clear();
    ParseAccountAPI::RefreshUser().Forget(), Run(2);
    EXPECT_TRUE(HasHeard("X-Parse-Session-Token", given_));
    EXPECT_TRUE(ParseAccountAPI::User());
}

// The server may take long to say whether it knows the session from yesterday. One that was put back to a backup doesn't.
TEST_F(VisitsTest, NobodyWaitsForAnOlderSession) {
    const int silent = socket(AF_INET, SOCK_STREAM, 0);
    listen(silent, 100);
    sockaddr_in at{};
    socklen_t size = sizeof at;
    getsockname(silent, reinterpret_cast<sockaddr*>(&at), &size);
    const std::string address = "http://127.0.0.1:" + std::to_string(ntohs(at.sin_port));
    const Server home{address.c_str(), "home", true, false}, moved{kElsewhere, "home", true, false};
    Server busy = home;
    busy.hangs = true;
    const struct {
        const char* what;
        std::function<void()> does;
        const char *goes = "r:new", *stays = kSession;  // the sessions that the server hears of, or not
    } cases[] = {
        {"who logs in", &VisitsTest::LogIn},
        {"who registers",
         [] { ParseAccountAPI::RegisterNewUserAsync("anna@home.test", "anna", "hunter2", false).Forget(), Run(0.5); }},
        {"who has forgotten the password",
         [] {
             const auto reset = ParseAccountAPI::ResetPasswordWithCodeAsync("anna", "123456", "hunter3");
             Run(0.5);
             EXPECT_TRUE(reset.Done());
             LogIn();
         }},
        {"who connects to where the server is now",
         [&] {
             TakeOver(moved);
             ConnectTo(std::string(moved.address) + "/parse", moved.id);
             ParseUtil::ConnectAnew().Forget(), Run(0.5);
         },
         kSession, "r:new"},
    };
    for (const auto& [what, does, goes, stays] : cases) {
        SCOPED_TRACE(what);
        given_ = kSession;
        Visit(home), LogIn();
        Visit(busy);
        given_ = goes;
        does();
        EXPECT_TRUE(HasHeard("X-Parse-Session-Token", goes));
        EXPECT_FALSE(HasHeard("X-Parse-Session-Token", stays));
        EXPECT_TRUE(Ownership::IsSignedIn());
    }
    close(silent);
}

// Everybody can read the names of her files, too.
TEST_F(VisitsTest, AFileThatAFriendsServerHasNamedLikeOneAtHomeIsNotShownThere) {
    const Server home{kHome, "home", true, false};
    const auto file = [] { return FileCache::Get(CacheTier::Temporary, CacheKeys::ParseFile("level.zip")); };
    Visit({kElsewhere, "friend", false, false});
    file().WriteBytes(AsBytes("of the friend"));
    Visit(home);
    EXPECT_FALSE(file().ExistingPath());
    file().WriteBytes(AsBytes("hers"));
    Visit(home);
    EXPECT_TRUE(file().ExistingPath());
}

// Everybody can read the id of Anna's account in what she has published.
TEST_F(VisitsTest, AnAccountOfAnotherServerWithTheSameIdIsSomebodyElse) {
    Visit({kHome, "home", true, false}), LogIn();
    Visit({kElsewhere, "friend", false, false}), LogIn();
    EXPECT_EQ(Popups("deny").size(), 1u);
    EXPECT_FALSE(ParseAccountAPI::User());
    LogIn();
    EXPECT_EQ(Popups("confirm").size(), 1u) << "it has moved, and can't prove it";
    EXPECT_TRUE(Ownership::IsSignedIn());
}

TEST_F(VisitsTest, ASessionCountsForNothingUntilThePlayerHasSaidThatTheirServerHasMoved) {
    Visit({kHome, "home", true, false}), LogIn();
    EXPECT_TRUE(Ownership::IsSignedIn());
    const Server other{kElsewhere, "friend", true, false};
    Visit(other), LogIn();
    EXPECT_FALSE(Ownership::IsSignedIn()) << "the question is still open, and what waits for her account must not go there";
    Visit(other);  // she has closed the game instead of an answer
    EXPECT_FALSE(ParseAccountAPI::User());
    EXPECT_EQ(Ownership::ServerOf("anna"), "home.test:7461");
}

// The game calls players without an account "guest". With that, all that lies on the machine would be this account's.
TEST_F(VisitsTest, NoAccountIsTheMachineItself) {
    account_ = Ownership::kMachine;
    Visit({kElsewhere, "friend", true, false}), LogIn();
    EXPECT_FALSE(Ownership::IsSignedIn());
    EXPECT_EQ(Popups().size(), 1u);
    EXPECT_FALSE(ParseAccountAPI::User());
}

}  // namespace
}  // namespace game
