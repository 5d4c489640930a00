#include <gtest/gtest.h>

#include <condition_variable>
#include <thread>

#include "game/scripting/ide/hosted/session.h"
#include "tests/engine_test.h"

namespace game::Tests {
namespace {

// The service's side of the game's connections, which follow one another.
class Service {
public:
    struct Line {
        std::deque<std::string> toGame;
        std::vector<Json::Map> fromGame;
        bool open = true;
    };

    // Waits for the game's next message of that kind on the latest connection.
    Json::Map Hear(std::string_view kind) {
        std::unique_lock hold(lock_);
        Json::Map heard;
        changed_.wait_for(hold, std::chrono::seconds(10), [&] {
            if (lines_.empty()) return false;
            auto& said = lines_.back()->fromGame;
            const auto found = std::ranges::find(said, kind, [](const Json::Map& each) { return each.GetString("t"); });
            if (found == said.end()) return false;
            heard = *found;
            said.erase(found);
            return true;
        });
        EXPECT_EQ(heard.GetString("t"), kind);
        return heard;
    }
    void Say(Json::Map message) {
        const std::scoped_lock hold(lock_);
        lines_.back()->toGame.push_back(Json(std::move(message)).Serialize());
        changed_.notify_all();
    }
    void Cut() {
        const std::scoped_lock hold(lock_);
        lines_.back()->open = false;
        changed_.notify_all();
    }
    int Lines() {
        const std::scoped_lock hold(lock_);
        return int(lines_.size());
    }

    std::unique_ptr<IHostedTransport> Transport();
    std::atomic<bool> reachable = true;

private:
    friend class FakeLine;
    std::mutex lock_;
    std::condition_variable changed_;
    std::vector<std::shared_ptr<Line>> lines_;
};

class FakeLine final : public IHostedTransport {
public:
    explicit FakeLine(Service& service) : service_(service) {}

    bool Connect(const std::string&) override {
        if (!service_.reachable) return false;
        const std::scoped_lock hold(service_.lock_);
        service_.lines_.push_back(line_);
        return true;
    }
    bool Send(const std::string& text) override {
        const std::scoped_lock hold(service_.lock_);
        if (line_->open) line_->fromGame.push_back(Json::ParseObject(text));
        service_.changed_.notify_all();
        return line_->open;
    }
    std::optional<std::string> Receive() override {
        std::unique_lock hold(service_.lock_);
        service_.changed_.wait(hold, [&] { return !line_->open || !line_->toGame.empty(); });
        if (!line_->open) return std::nullopt;
        std::string text = line_->toGame.front();
        line_->toGame.pop_front();
        return text;
    }
    void Abort() override {
        const std::scoped_lock hold(service_.lock_);
        line_->open = false;
        service_.changed_.notify_all();
    }

private:
    Service& service_;
    const std::shared_ptr<Service::Line> line_ = std::make_shared<Service::Line>();
};

std::unique_ptr<IHostedTransport> Service::Transport() { return std::make_unique<FakeLine>(*this); }

struct HostedSessionTest : engine::EngineTest {
    std::shared_ptr<HostedSession> Connect(HostedSessionOptions options = {}) {
        options.transport = [this] { return service.Transport(); };
        options.backoffBase = 0.01, options.giveUpAfter = 0.2;
        auto session = HostedSession::Create(options);
        session->requestHandler = [](const std::string&, const std::string& path, const std::string&) {
            return IdeReply::Of(Json::Map{{"path", path}});
        };
        session->Start();
        return session;
    }
    void Pair() {
        service.Hear("hello");
        service.Say({{"t", "paired"}, {"code", "ABC"}, {"url", "http://x/?code=ABC"}, {"resumeToken", "token"}});
    }
    static bool Becomes(const std::function<bool()>& condition) {
        for (int i = 0; i < 1000 && !condition(); i++) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return condition();
    }

    Service service;
};

TEST_F(HostedSessionTest, AnswersRequestsAndComesBackWithItsPairing) {
    const auto session = Connect();
    Pair();
    service.Say({{"t", "req"}, {"id", "1"}, {"method", "GET"}, {"path", "/api/tree"}});
    EXPECT_EQ(Json(service.Hear("res")).Serialize(), R"({"t":"res","id":"1","status":200,"body":{"path":"/api/tree"}})");
    EXPECT_EQ(session->Status().code, "ABC");

    service.Cut();
    session->Log("error", "said while the line was broken");
    EXPECT_EQ(service.Hear("resume").GetString("resumeToken"), "token");
    service.Say({{"t", "resumed"}, {"code", "ABC"}, {"resumeToken", "next"}, {"ideAttached", true}});
    EXPECT_TRUE(Json(service.Hear("logs")).Serialize().contains("broken"));
    EXPECT_TRUE(session->Status().attached);

    service.Cut();
    service.Hear("resume");
    service.Say({{"t", "rejected"}, {"reason", "unknown_session"}});
    Pair();  // counts as a new game
    service.Say({{"t", "ended"}, {"message", "closing time"}});
    EXPECT_TRUE(Becomes([&] { return session->Status().state == HostedStatus::Ended; }));
    EXPECT_EQ(session->Status().message, "closing time");
    session->Stop();
}

TEST_F(HostedSessionTest, SurvivesAFileThatIsRefused) {
    const auto session = Connect();
    session->fileChanged = [](const std::string&, const std::string&) { throw engine::Error("Path escapes the root."); };
    Pair();
    service.Say({{"t", "fileChanged"}, {"path", "../a.cs"}, {"content", ""}});
    EXPECT_EQ(service.Hear("resume").GetString("resumeToken"), "token");
    session->Stop();
    EXPECT_EQ(session->Status().state, HostedStatus::Stopped);
}

TEST_F(HostedSessionTest, GivesUpAndTriesAgainWhenAsked) {
    service.reachable = false;
    const auto session = Connect();
    EXPECT_TRUE(Becomes([&] { return session->Status().state == HostedStatus::Unreachable; }));
    service.reachable = true;
    session->Start();
    Pair();
    EXPECT_TRUE(Becomes([&] { return session->Status().state == HostedStatus::Connected; }));
    session->Stop();
    EXPECT_EQ(session->Status().state, HostedStatus::Stopped);
}

TEST_F(HostedSessionTest, RefusesFreshGreetingsOnlySoOften) {
    HostedSessionOptions patient;
    patient.backoffCap = 0.05;
    const auto session = Connect(patient);
    while (session->Status().state != HostedStatus::Unreachable) {
        if (service.Lines() > 200) break;
        service.Hear("hello");
        service.Say({{"t", "rejected"}, {"reason", "unknown_session"}});
        Becomes([&, lines = service.Lines()] {
            return service.Lines() > lines || session->Status().state == HostedStatus::Unreachable;
        });
    }
    EXPECT_LT(service.Lines(), 60);
    session->Stop();
}

TEST_F(HostedSessionTest, TellsOfItsPairingAndOfTheLevel) {
    HostedSessionOptions options;
    options.objectsJson = [] { return R"([{"name":"Gate"}])"; };
    const auto session = Connect(options);
    std::vector<HostedStatus> told;
    const auto listener = session->changed.Add([&](const HostedStatus& status) { told.push_back(status); });
    const auto hears = [&](auto condition) {
        return Becomes([&] { return Frame(), !told.empty() && condition(told.back()); });
    };
    Pair();
    EXPECT_TRUE(hears([](const HostedStatus& now) { return now.state == HostedStatus::Connected && now.code == "ABC"; }));
    EXPECT_EQ(Json(service.Hear("objects")["objects"]).Serialize(), R"([{"name":"Gate"}])");
    service.Say({{"t", "objectsRequest"}});
    service.Hear("objects");

    session->RequestNewCode();
    service.Hear("newCode");
    service.Say({{"t", "code"}, {"code", "DEF"}, {"expiresAt", 5}});
    EXPECT_TRUE(hears([](const HostedStatus& now) { return now.code == "DEF" && now.expiresAt == 5; }));
    service.Say({{"t", "ideStatus"}, {"attached", true}});
    EXPECT_TRUE(hears([](const HostedStatus& now) { return now.attached; }));

    session->PushDevice("[]");  // invalid data without a screen
    session->PushDevice(R"({"width":640})");
    EXPECT_EQ(Json(service.Hear("device")).Serialize(), R"({"t":"device","device":{"width":640}})");
    session->Sync({{"a.cs", "int a;"}}, true);
    EXPECT_EQ(Json(service.Hear("sync")).Serialize(), R"({"t":"sync","replace":true,"files":{"a.cs":"int a;"}})");

    service.Cut();
    service.Hear("resume");
    service.Say({{"t", "resumed"}, {"code", "DEF"}, {"sessionId", "s"}, {"resumeToken", "next"}});
    EXPECT_TRUE(hears([](const HostedStatus& now) { return now.reconnects == 1 && now.sessionId == "s"; }));
    service.Say({{"t", "ended"}, {"reason", "closed"}});
    EXPECT_TRUE(hears([](const HostedStatus& now) { return now.state == HostedStatus::Ended && now.message == "closed"; }));
    session->Stop();
}

struct Slow final : IIdeAssistant {
    Json::Map Handle(const Json::Map&, const Progress& progress, const engine::Cancel& cancel) override {
        progress("writing", "...");
        while (!done && !cancel.Requested()) std::this_thread::yield();
        return {{"ok", !cancel.Requested()}};
    }
    std::atomic<bool> done = false;
};

TEST_F(HostedSessionTest, KeepsTheAssistantsAnswerForTheNextLine) {
    const auto session = Connect();
    const auto assistant = std::make_shared<Slow>();
    session->desk.assistant = assistant;
    Pair();
    service.Say(
        {{"t", "req"}, {"id", "1"}, {"method", "POST"}, {"path", "/api/ai"}, {"body", Json::Map{{"requestId", "r"}}}});
    EXPECT_EQ(service.Hear("res").GetInt("status"), 202);
    service.Hear("aiProgress");
    service.Cut();
    service.Hear("resume");
    assistant->done = true;
    service.Say({{"t", "resumed"}, {"resumeToken", "next"}, {"code", "ABC"}});
    EXPECT_EQ(service.Hear("aiResult").GetString("requestId"), "r");
    session->Stop();
}

TEST_F(HostedSessionTest, WithoutAServiceThePageAsksForTheAnswer) {
    const auto local = std::make_shared<LocalAssistant>(std::make_shared<Slow>());
    const std::string path = "/api/ai?requestId=a+b%20c", request = R"({"requestId":"a+b c"})";
    EXPECT_EQ(local->Answer("GET", path, "").status, 404);
    EXPECT_EQ(local->Answer("POST", "/api/ai", request).status, 202);
    EXPECT_EQ(local->Answer("POST", "/api/ai", request).status, 409);
    const auto waitFor = [&](std::string_view text) {
        while (!local->Answer("GET", path, "").body.contains(text)) Frame();
    };
    waitFor(R"("text":"..."}],"result":null)");
    EXPECT_EQ(local->Answer("DELETE", path, "").status, 200);
    waitFor(R"("result":{"ok":false})");
}

TEST(HostedSessionOptionsTest, WaitsLongerEachTime) {
    const HostedSessionOptions options;
    EXPECT_EQ(options.Backoff(0, 0), 0.25);
    EXPECT_EQ(options.Backoff(3, 1), 4);
    EXPECT_EQ(options.Backoff(40, 0), 15);
}

}  // namespace
}  // namespace game::Tests
