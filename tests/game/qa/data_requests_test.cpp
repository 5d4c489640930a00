#include "game/qa/support/data_requests.h"

#include <fstream>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/net/web.h"
#include "game/qa/client/snagwire_config.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

namespace fs = std::filesystem;

class DataRequestTest : public EngineTest {
protected:
    DataRequestTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        setenv("GRAVELMAW_QA", "http://reports.test secret", 1);
        answering_ = Web::Answer([this](const WebRequest& request) -> std::optional<WebReply> {
            if (!request.url.ends_with("/chat/upload")) return {};
            sent += AsText(request.body);
            if (!answers) return WebReply{.end = WebEnd::NoAnswer, .status = 0};
            const Span body = AsBytes(R"({"ref":"kept"})");
            return WebReply{.body = Bytes(body.begin(), body.end())};
        });
        fs::create_directories(folder_ / "runs/deep");
        Write("runs/one.json", R"({"speed":9})");
        Write("runs/deep/two.bin", "two");
        Write("runs/session.key", "of the account");
        Write("device_id", "of the machine");
        fs::create_symlink("/etc", folder_ / "runs/elsewhere");
    }
    ~DataRequestTest() override { unsetenv("GRAVELMAW_QA"); }

    void Write(const std::string& name, const std::string& text) const { std::ofstream(Files::In(folder_, name)) << text; }
    static Task<> Keep(std::string path, std::shared_ptr<std::optional<DataOutcome>> outcome) {
        *outcome = co_await FulfillFileRequest(std::move(path));
    }
    DataOutcome Ask(std::string path) {
        sent.clear();
        const auto outcome = std::make_shared<std::optional<DataOutcome>>();
        const Task<> asking = Keep(std::move(path), outcome);
        for (int frame = 0; frame < 5000 && !asking.Done(); frame++) Frame();
        return outcome->value_or(DataOutcome{{}, "It takes too long"});
    }

    std::string sent;
    bool answers = true;

private:
    Subscription answering_;
};

TEST_F(DataRequestTest, NothingFromOutsideTheGamesFoldersIsRead) {
    for (const std::string path :
         {"/etc/hostname", "persistentDataPath/../../etc/hostname", "hostname", "PersistentDataPath/runs/elsewhere/hostname",
          "persistentDataPath/runs/session.key", "persistentDataPath/device_id"}) {
        EXPECT_EQ(Ask(path).error, "Access denied: path is outside allowed roots") << path;
        EXPECT_EQ(sent, "") << path;
    }
    EXPECT_EQ(LookAtFiles("persistentDataPath/../../etc/hostname").count, 0);
    EXPECT_EQ(LookAtFiles("persistentDataPath/runs").count, 2) << "neither the key nor what the link leads to";
    EXPECT_EQ(Ask("").error, "no path supplied");
    EXPECT_TRUE(Ask("persistentDataPath/nowhere").error.value_or("").starts_with("file not found: "));
}

TEST_F(DataRequestTest, AFileGoesWithItsText) {
    const DataOutcome outcome = Ask((folder_ / "runs/one.json").string());
    EXPECT_EQ(outcome.log, "[uploaded one.json (11 bytes)]\n\n{\"speed\":9}");
    EXPECT_EQ(Json(outcome.attachments).Serialize(),
              R"([{"type":"file","url":"kept","mime":"application/json","size":11,"name":"one.json"}])");
    answers = false;
    EXPECT_EQ(Ask("persistentDataPath/runs/one.json").log, R"({"speed":9})");
}

TEST_F(DataRequestTest, AFolderGoesAsAnArchiveWithoutKeysAndLinks) {
    const DataOutcome outcome = Ask("persistentDataPath/runs/");
    EXPECT_TRUE(outcome.log.value_or("").starts_with("[uploaded runs.zip — 2 files, ")) << outcome.error.value_or("");
    EXPECT_TRUE(sent.contains("deep/two.bin") && !sent.contains("session.key") && !sent.contains("hostname"));
}

TEST_F(DataRequestTest, WhatIsTooLargeStays) {
    fs::resize_file(folder_ / "runs/deep/two.bin", (25 << 20) + 1);
    EXPECT_EQ(Ask("persistentDataPath/runs/deep/two.bin").error, "file too large to send (26214401 bytes > 26214400)");
    EXPECT_EQ(sent, "");
}

}  // namespace
}  // namespace game
