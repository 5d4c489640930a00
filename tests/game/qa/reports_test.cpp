#include <algorithm>
#include <array>
#include <cstring>
#include <fstream>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/symbols.h"
#include "engine/net/web.h"
#include "engine/physics/body.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/framework/qa/goals.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/qa/client/game_config.h"
#include "game/qa/client/snagwire_config.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/reports/auto_tags.h"
#include "game/qa/reports/log_failures.h"
#include "game/qa/reports/managed_reporter.h"
#include "game/qa/reports/object_evidence.h"
#include "game/qa/reports/report_attachments.h"
#include "game/qa/reports/report_gate.h"
#include "game/qa/reports/report_metadata.h"
#include "game/qa/reports/upload_queue.h"
#include "game/qa/reports/video_ring.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

TEST(ReportGateTest, ASwarmBecomesOneReportAndOthersWaitForTheirTurn) {
    using enum ReportGate::Verdict;
    ReportGate gate;
    EXPECT_EQ(gate.Judge("A", 0).verdict, Send);
    for (double now = 0.1; now < 29; now += 1) EXPECT_EQ(gate.Judge("A", now).verdict, Drop);
    EXPECT_EQ(gate.Judge("B", 3).verdict, Defer);
    EXPECT_FALSE(gate.MaySend(4.9));
    EXPECT_TRUE(gate.MaySend(5));
    const ReportGate::Passed again = gate.Judge("A", 30);
    EXPECT_EQ(again.verdict, Send);
    EXPECT_EQ(again.repeats, 29);
}

TEST(ReportAttachmentsTest, PatternsKeepToTheirFolder) {
    const struct {
        const char *pattern, *path;
        bool matches;
    } cases[] = {
        {"*.txt", "a.txt", true},
        {"*.txt", "sub/a.txt", false},
        {"**/*.txt", "a.txt", true},
        {"**/*.txt", "x/y/a.txt", true},
        {"run_?.rep", "run_1.rep", true},
        {"run_?.rep", "run_12.rep", false},
        {"[!a-c]*", "dust", true},
        {"[!a-c]*", "base", false},
        {"[12].log", "2.log", true},
        {"[open", "[open", true},
        {"*", "", true},
        {"a", "", false},
    };
    for (const auto& c : cases) EXPECT_EQ(MatchesGlob(c.pattern, c.path), c.matches) << c.pattern << " " << c.path;
}

TEST(ReportAttachmentsTest, NamesOfPartsMeanNothingElse) {
    EXPECT_EQ(PartName("metadata", ""), "metadata_file");
    EXPECT_EQ(PartName("", "/saves/*.db"), "files");
    EXPECT_EQ(PartName("", "/saves/my run.rep"), "my_run");
    EXPECT_EQ(PartName("log_2", ""), "log2");
    EXPECT_EQ(PartName("../..", ""), "attachment");
}

TEST(ReportAttachmentsTest, WhatCannotBeReadStaysBehindAlone) {
    const StagedAttachments staged =
        // Matches "mem" and "maps", which aren't normal files.
        StageAttachments({{.sourcePath = "/proc/self/m*", .zip = true}});
    ASSERT_EQ(staged.files.size(), 1u);
    EXPECT_TRUE(AsText(staged.files[0].bytes).contains("maps"));
    ASSERT_EQ(staged.statuses.size(), 1u);
    EXPECT_EQ(staged.statuses[0].reason, "1 file(s) left out of the zip: unreadable");
}

TEST(LogFailuresTest, OnlyLinesAboutCardsAndMemoryCount) {
    EXPECT_EQ(ClassOfFailure("Shader error in 'Crowd': line 3"), "compile_error");
    EXPECT_EQ(ClassOfFailure("vkQueueSubmit gave VK_ERROR_DEVICE_LOST"), "device_lost");
    EXPECT_EQ(ClassOfFailure("The GPU has hung"), "gpu_hang");
    EXPECT_EQ(ClassOfFailure("The shader of the crowd is loaded"), "");
    EXPECT_EQ(ClassOfFailure("Nothing special"), "");
    EXPECT_EQ(ClassOfFailure("[Script] Shader error in 'my level'"), "");
}

TEST(AutoTagsTest, SortMachinesIntoFewKinds) {
    EXPECT_STREQ(AspectOf(1920, 1080), "standard");
    EXPECT_STREQ(AspectOf(2560, 1080), "ultrawide");
    EXPECT_STREQ(AspectOf(1000, 1000), "square");
    EXPECT_STREQ(AspectOf(0, 5), "unknown");
    EXPECT_STREQ(UptimeBucket(60), "1-5m");
}

[[gnu::noinline]] void ALocalFunction(uintptr_t& offset) { offset = Symbols::OffsetOf(__builtin_return_address(0)); }

TEST(SymbolsTest, KnowFunctionsOfASingleFile) {
    const auto offset = Symbols::OffsetOf(reinterpret_cast<const void*>(&ALocalFunction));
    EXPECT_TRUE(Symbols::NameAt(offset + 1).contains("ALocalFunction")) << Symbols::NameAt(offset + 1);
    int onTheStack = 0;
    EXPECT_EQ(Symbols::OffsetOf(&onTheStack), 0u);
}

// ---- Sending reports, and keeping those that can't be sent yet

class ReportUploadTest : public EngineTest {
protected:
    ReportUploadTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        setenv("GRAVELMAW_QA", "http://reports.test secret", 1);
        answering_ = Web::Answer([this](const WebRequest& request) -> std::optional<WebReply> {
            if (!request.url.starts_with("http://reports.test")) return {};
            asked.push_back(std::string(AsText(request.body)));
            waitingThen = Waiting();
            const Span body = AsBytes(answer);
            if (asked.back().contains("video.mp4") && !takesFilms)
                return WebReply{.end = WebEnd::ErrorStatus, .status = 413};
            return WebReply{.end = status == 200 ? WebEnd::Ok
                                   : status      ? WebEnd::ErrorStatus
                                                 : WebEnd::NoAnswer,
                            .status = status,
                            .body = Bytes(body.begin(), body.end())};
        });
    }
    ~ReportUploadTest() override { unsetenv("GRAVELMAW_QA"); }

    std::size_t Waiting() const {
        const Path folder = SnagwireManagedUploadQueue::QueueDir();
        if (!std::filesystem::exists(folder)) return 0;
        return std::size_t(std::distance(std::filesystem::directory_iterator(folder), {}));
    }
    static void Finish(const auto& task) {
        for (int frame = 0; frame < 2000 && !task.Done(); frame++) Frame();
        ASSERT_TRUE(task.Done());
    }

    int status = 200;
    bool takesFilms = true;
    std::string answer = "{}";
    std::vector<std::string> asked;
    std::size_t waitingThen = 0;  // the number of waiting reports at the last request

private:
    Subscription answering_;
};

static ReportFiles TwoFiles() {
    const Span bytes = AsBytes("the whole log");
    const Bytes log(bytes.begin(), bytes.end());
    return std::make_shared<const std::vector<ManagedPendingFile>>(std::vector<ManagedPendingFile>{
        {"note", "note.txt", "text/plain", "", log}, {"logs", "logs.log", "text/plain", "logs", log}});
}

TEST_F(ReportUploadTest, EvidenceGoesWhenTheServiceAsksForIt) {
    answer = R"({"eventId":"e1","collect":["logs","video"]})";
    const Task<UploadEnd> upload = UploadReport(R"({"type":"crash"})", TwoFiles());
    Finish(upload);
    ASSERT_EQ(asked.size(), 2u);
    EXPECT_TRUE(asked[0].contains("metadata") && asked[0].contains("note.txt") && !asked[0].contains("logs.log"));
    EXPECT_TRUE(asked[1].contains("logs.log") && !asked[1].contains("note.txt"));
}

static int films = 0;
static Task<Bytes> MakeFilm() {
    films++;
    co_return Bytes(9);
}

TEST_F(ReportUploadTest, AFilmIsMadeOnlyWhenTheServiceAsksForIt) {
    films = 0;
    std::vector<ManagedPendingFile> files = *TwoFiles();
    files.push_back({"video", "video.mp4", "video/mp4", "video", {}, &MakeFilm});
    const auto report = std::make_shared<const std::vector<ManagedPendingFile>>(std::move(files));
    for (const bool wanted : {false, true}) {
        answer = wanted ? R"({"eventId":"e1","collect":["video"]})" : R"({"eventId":"e1","collect":["logs"]})";
        Finish(SnagwireManagedUploadQueue::Send(R"({"type":"crash"})", report));
        EXPECT_EQ(waitingThen, 3u) << "a later film would show something else";
        EXPECT_EQ(asked.back().contains("video.mp4"), wanted);
        EXPECT_EQ(films, wanted);
    }
}

TEST_F(ReportUploadTest, AFilmThatIsTooLargeStaysBehindAlone) {
    takesFilms = false;
    std::vector<ManagedPendingFile> files = *TwoFiles();
    files.push_back({"video", "video.mp4", "video/mp4", "", Bytes(9)});
    Finish(SnagwireManagedUploadQueue::Send(R"({"type":"bug"})",
                                            std::make_shared<const std::vector<ManagedPendingFile>>(std::move(files))));
    EXPECT_TRUE(asked.back().contains("note.txt") && !asked.back().contains("video.mp4"));
    EXPECT_EQ(Waiting(), 0u);
}

TEST_F(ReportUploadTest, FilmsAreAsLongAndSmoothAsTheMachineCanBear) {
    SnagwireConfig config;
    const auto settings = [&](int megabytes, int processors) {
        const auto [seconds, rate, bitRate] = SnagwireVideoRing::SettingsFor(config, megabytes, processors);
        return std::array{seconds, rate, bitRate};
    };
    EXPECT_EQ(settings(3000, 8), (std::array{30, 24, 1'200'000}));
    EXPECT_EQ(settings(6144, 4), (std::array{60, 30, 2'500'000}));
    EXPECT_EQ(settings(6144, 6), (std::array{90, 30, 3'500'000}));
    config.videoBufferSeconds = 45, config.bugReportVideoFps = 15;
    EXPECT_EQ(settings(3000, 8), (std::array{45, 15, 1'200'000}));
}

TEST_F(ReportUploadTest, AReportWaitsOnDiskUntilTheServiceHasIt) {
    std::optional<std::size_t> keptThen;
    Finish(SnagwireManagedUploadQueue::Send(R"({"type":"bug"})", TwoFiles(), [&] { keptThen = asked.size(); }));
    EXPECT_EQ(keptThen, 0u);
    EXPECT_EQ(waitingThen, 3u);
    EXPECT_EQ(Waiting(), 0u);
    answer = "<html>Sign in to the hotel's network";
    Finish(SnagwireManagedUploadQueue::Send(R"({"type":"bug"})", TwoFiles()));
    EXPECT_EQ(Waiting(), 3u);
}

TEST_F(ReportUploadTest, WhatFindsNobodyWaitsAndGoesLater) {
    Finish(SnagwireManagedUploadQueue::Enqueue(R"({"type":"bug","title":"Lost"})", TwoFiles()));
    EXPECT_EQ(Waiting(), 3u);
    std::ofstream(SnagwireManagedUploadQueue::QueueDir() / "feed_0.bin") << "of a report that was never finished";

    status = 0;
    const Task<> queue = SnagwireManagedUploadQueue::Run();
    Run(12);
    EXPECT_EQ(asked.size(), 1u);
    EXPECT_EQ(Waiting(), 3u);

    status = 429;  // the status for too many requests
    Run(61);
    EXPECT_EQ(Waiting(), 3u);

    status = 200;
    Run(61);
    EXPECT_TRUE(asked.back().contains("Lost") && asked.back().contains("note.txt"));
    EXPECT_EQ(Waiting(), 0u);
}

TEST_F(ReportUploadTest, WhatAPersonTypedGoesBackToHimWhenTheServiceRefusesIt) {
    std::vector<std::string> back;
    SnagwireManagedUploadQueue::giveBack = [&](std::string text) { back.push_back(std::move(text)); };
    status = 400;
    Finish(SnagwireManagedUploadQueue::Send(R"({"type":"bug","description":"My wheel fell off"})", TwoFiles()));
    Finish(SnagwireManagedUploadQueue::Send(R"({"type":"exception","description":"of the game"})", TwoFiles()));
    SnagwireManagedUploadQueue::giveBack = {};
    EXPECT_EQ(back, std::vector<std::string>{"My wheel fell off"});
    EXPECT_EQ(Waiting(), 0u);
}

TEST_F(ReportUploadTest, TheKeyGoesToNoOtherHost) {
    for (const char* path : {"@else.where/x", ".else.where/x", ""}) Finish(SnagwireHttp::Get(path, 5));
    EXPECT_TRUE(asked.empty());
    Finish(SnagwireHttp::Get("/x", 5));
    EXPECT_EQ(asked.size(), 1u);
}

TEST_F(ReportUploadTest, NobodyReadsWhoseComputerItIs) {
    const std::string before = std::getenv("HOME") ? std::getenv("HOME") : "";
    setenv("HOME", "/home/ann", 1);
    const Path log = Application::Info().persistent / "old.log";
    std::ofstream(log) << std::string(2 << 20, '.') << "No file /home/ann/a.png, /home/anna/b.png";
    const ManagedPendingFile file = LogFile(log, false);
    Finish(SnagwireManagedReporter::Send({"crash", "SIGSEGV", "/home/ann/game(+0x1)"}, {}, {file}));
    Finish(SnagwireHttp::PostJson("/x", R"({"error":"not found: /home/ann"})", 5));
    setenv("HOME", before.c_str(), 1);
    EXPECT_TRUE(AsText(file.bytes).ends_with("No file ~/a.png, /home/anna/b.png"));
    EXPECT_EQ(file.bytes.size(), std::size_t(1 << 20) - std::strlen("/home/ann") + 1);
    ASSERT_EQ(asked.size(), 2u);
    EXPECT_TRUE(asked[0].contains("~/game(+0x1)") && !asked[0].contains("/home/ann/")) << asked[0];
    EXPECT_EQ(asked[1], R"({"error":"not found: ~"})");
}

TEST_F(ReportUploadTest, ACrashIsToldAsItWasThen) {
    const Json::Map told = BuildMetadata({"crash", "SIGSEGV", ""}, {{"version", "0.9"}, {"crashedAt", 5}}, {}, {});
    EXPECT_EQ(told.GetString("buildVersion"), "0.9");
    EXPECT_EQ(told["app"].AsMap()->GetString("version"), "0.9");
    EXPECT_EQ(told.GetInt("clientTimestampMs"), 5);
}

TEST_F(ReportUploadTest, AnExceptionShowsWhatItWasAbout) {
    SceneObject& barrel = SceneObject::Create("Barrel");
    Body& body = barrel.Add<Body>();
    body.SetMass(42);
    SceneObject::Create("Lid").GetTransform().SetParent(&barrel.GetTransform(), Keep::Local);
    const std::string seen(AsText(ObjectEvidence::Describe(body).bytes));
    for (const char* part : {R"("path":"Barrel")", R"("Body.mass":"42")", R"("children":[{"name":"Lid","active":true}])"})
        EXPECT_TRUE(seen.contains(part)) << part << " in " << seen;

    SnagwireReport report{"exception", "It broke", ""};
    report.about = &body;
    SnagwireManagedReporter::Submit(std::move(report));
    for (int frame = 0; frame < 2000 && asked.empty(); frame++) Frame();
    ASSERT_FALSE(asked.empty());
    EXPECT_TRUE(asked[0].contains("context.json") && asked[0].contains(R"("context.type":"Body")"));
}

TEST_F(ReportUploadTest, AVariableThatIsGoneLeavesTheReports) {
    const auto tags = [] { return Json(SnagwireRuntime::Notes()["tags"]).Serialize(); };
    answer = R"({"variables":{"spring":1,"sky":"red"}})";
    Finish(GameConfig::Fetch());
    EXPECT_TRUE(tags().contains("gc.spring") && tags().contains("gc.sky")) << tags();
    answer = R"({"variables":{"sky":"red"}})";
    Finish(GameConfig::Fetch());
    EXPECT_TRUE(!tags().contains("gc.spring") && tags().contains("gc.sky")) << tags();
}

TEST_F(ReportUploadTest, GoalsOfTheServiceHoldUntilItNamesOthers) {
    const auto named = [] {
        const auto all = GoalReporter::GetPendingGoals();
        const auto found = std::ranges::find(all, "flip", &GoalHudItem::id);
        return found == all.end() ? "" : found->text;
    };
    answer = R"({"goals":[5,{"text":"nameless"},{"id":"flip","text":"Flip"},{"id":"flip","text":"Flip twice"}]})";
    Finish(GameConfig::Fetch());
    EXPECT_EQ(named(), "Flip twice");
    answer = "{}";
    Finish(GameConfig::Fetch());
    EXPECT_EQ(named(), "Flip twice");
    answer = R"({"goals":[]})";
    Finish(GameConfig::Fetch());
    EXPECT_EQ(named(), "");
}

TEST_F(ReportUploadTest, WhatTheServiceRefusesIsGone) {
    status = 400;
    Finish(SnagwireManagedUploadQueue::Enqueue("{}", TwoFiles()));
    const Task<> queue = SnagwireManagedUploadQueue::Run();
    Run(12);
    EXPECT_EQ(Waiting(), 0u);
}

}  // namespace
}  // namespace game
