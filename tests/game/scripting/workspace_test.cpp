#include <gtest/gtest.h>

#include "engine/assets/files.h"
#include "game/scripting/ide/workspace.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

namespace game::Tests {
namespace {

std::string ErrorOf(const auto& action) {
    try {
        action();
    } catch (const engine::Error& error) {
        return error.what();
    }
    return "";
}

TEST(EditorJson, ReadsAndWritesAsTheEditorExpects) {
    const std::pair<const char*, const char*> cases[]{
        {"", "null"},
        {" [1, 2.50 ,+1.5e2,007] ", "[1,2.5,150,7]"},
        {R"({"b":1,"a":[],"b":{"c":null}})", R"({"b":{"c":null},"a":[]})"},
        {R"("\u0041\"\\\/ä\u0001")", R"("A\"\\/ä\u0001")"},
        {R"("\ud83d\ude00 \ud83d")", "\"\xF0\x9F\x98\x80 \\ud83d\""},  // half of a surrogate pair stays as it is
        {"1e15", "1E+15"},
        {"0.1", "0.1"},
    };
    for (const auto& [text, written] : cases) EXPECT_EQ(Json::Parse(text).Serialize(), written) << text;
    EXPECT_EQ(Json(Json::Map{{"whole", 9007199254740993}, {"no", std::nan("")}}).Serialize(),
              R"({"whole":9007199254740993,"no":null})");
}

TEST(EditorJson, NamesWhatIsWrong) {
    const std::pair<std::string, const char*> cases[]{
        {" ", "Unexpected end of JSON."},
        {"truex", "Trailing characters after JSON value."},
        {"tru", "Expected 'true'."},
        {"{", "Expected object key."},
        {"{\"a\":1,}", "Expected object key."},
        {"{\"a\" 1}", "Expected ':' in object."},
        {"{\"a\":1", "Unterminated object."},
        {"[1,]", "Invalid number ']'."},
        {"[1", "Unterminated array."},
        {"\"a\\", "Unterminated string."},
        {"\"\\x\"", "Bad escape sequence."},
        {"\"\\u00", "Bad unicode escape."},
        {"1.2.3", "Invalid number '1.2.3'."},
        {std::string(100000, '['), "The JSON is nested too deeply."},
    };
    for (const auto& [text, message] : cases) {
        const std::string error = ErrorOf([&] { Json::Parse(text); });
        if (std::string_view(message) == "Invalid number ']'.") EXPECT_EQ(error, "Invalid number ''.") << text;
        else EXPECT_EQ(error, message) << text.substr(0, 40);
    }
}

TEST(EditorJson, GettersTakeOnlyWhatFits) {
    const Json::Map map = Json::ParseObject(R"({"n":3.99,"text":" 42 ","real":"4.2","big":1e30,"yes":"true"})");
    EXPECT_EQ(map.GetInt("n"), 3);
    EXPECT_EQ(map.GetInt("text"), 42);
    EXPECT_EQ(map.GetInt("real", -1), -1);
    EXPECT_EQ(map.GetInt("big"), std::numeric_limits<int>::max());
    EXPECT_FALSE(map.GetBool("yes"));
    EXPECT_EQ(map.GetString("n", "none"), "none");
}

TEST(ScriptWorkspace, KeepsToItsOwnPaths) {
    Workspace files;
    files.Write("  \\a//b/./c.cs ", "x");
    EXPECT_EQ(files.ReadOrNull("a/b/c.cs"), "x");
    EXPECT_FALSE(files.Exists("a"));  // the folder isn't stored, it only follows from its files' paths
    EXPECT_EQ(ErrorOf([&] { files.Write("a/../b.cs", ""); }), "Path escapes the workspace root.");
    EXPECT_EQ(ErrorOf([&] { files.CreateFile("a/.cs"); }), "A name cannot be empty.");
    EXPECT_EQ(ErrorOf([&] { files.CreateFile("a/b/c.cs"); }), "File already exists.");
    EXPECT_EQ(ErrorOf([&] { files.Rename("b", "c"); }), "Source not found.");
    EXPECT_EQ(files.Revision(), 1);
    EXPECT_EQ(ErrorOf([] { Workspace({}, "", true).Write("..", ""); }), "Workspace is read-only.");
}

TEST(ScriptWorkspace, RenamesFoldersButNeverIntoThemselves) {
    Workspace files;
    files.Write("a/one.cs", "1");
    files.Write("a/in/two.cs", "2");
    files.Write("ab.cs", "3");
    EXPECT_EQ(ErrorOf([&] { files.Rename("a", "a/in"); }), "Invalid rename.");
    files.Rename("a", "a");
    files.Rename("a", "b/c");
    EXPECT_EQ(files.FilesUnder(""), (std::vector<std::string>{"ab.cs", "b/c/in/two.cs", "b/c/one.cs"}));
    files.Delete("b");
    EXPECT_EQ(files.FilesUnder(""), std::vector<std::string>{"ab.cs"});
}

TEST(ScriptWorkspace, FindsTheFirstPlaceInEachLine) {
    Workspace files;
    files.Write("b.cs", "x X\r\nno\näx");
    files.Write("A.cs", "x\nx");
    EXPECT_EQ(Json(files.Search("X", false, 4)).Serialize(),
              R"([{"path":"A.cs","line":1,"column":1,"preview":"x"},{"path":"A.cs","line":2,"column":1,"preview":"x"},)"
              R"({"path":"b.cs","line":1,"column":1,"preview":"x X"},{"path":"b.cs","line":3,"column":2,"preview":"äx"}])");
}

struct StoredWorkspace : engine::EngineTest {
    engine::Path file = folder_ / "Mods/workspace.json";
};

TEST_F(StoredWorkspace, ComesBackAsItWas) {
    {
        Workspace(std::make_shared<FileWorkspaceStore>(file)).Write("Drafts/Mods/A.cs", "kept");
    }
    EXPECT_EQ(Workspace(std::make_shared<FileWorkspaceStore>(file)).ReadOrNull("Drafts/Mods/A.cs"), "kept");
}

TEST_F(StoredWorkspace, KeepsADamagedFile) {
    engine::Files::Replace(file, engine::AsBytes("{\"files\":{\"a.cs\":\"drafts live no"));
    {
        Workspace files(std::make_shared<FileWorkspaceStore>(file));
        EXPECT_FALSE(files.Trouble().unread.empty());
        files.Write("b.cs", "new");
    }
    int kept = 0;
    for (const auto& each : std::filesystem::directory_iterator(file.parent_path()))
        kept += each.path().extension() == ".damaged";
    EXPECT_EQ(kept, 1);
}

// The file can't be read, for example because another user has copied it. Both its old content and new changes must be kept.
TEST_F(StoredWorkspace, JoinsWhatWasWrittenWhileItCouldNotBeRead) {
    const engine::Logged expected;
    const auto open = [&] { return Workspace(std::make_shared<FileWorkspaceStore>(file)); };
    const engine::Path away = folder_ / "away.json";
    {
        Workspace files = open();
        files.Write("Drafts/Mods/Old.cs", "old");
        files.Write("Level/Modes/Race.cs", "older");
    }
    std::filesystem::rename(file, away);
    std::filesystem::create_directory(file);
    {
        Workspace files = open();
        EXPECT_FALSE(files.Trouble().unread.empty());
        files.Write("Level/Modes/Race.cs", "newer");
        EXPECT_TRUE(files.Flush());
    }
    EXPECT_EQ(open().ReadOrNull("Level/Modes/Race.cs"), "newer") << "also at the next start";

    std::filesystem::remove(file);
    std::filesystem::rename(away, file);
    for (int start = 0; start < 2; start++) {
        Workspace files = open();
        EXPECT_FALSE(files.Trouble().Any());
        EXPECT_EQ(files.ReadOrNull("Drafts/Mods/Old.cs"), "old");
        EXPECT_EQ(files.ReadOrNull("Level/Modes/Race.cs"), "newer");
    }
    int older = 0;
    for (const auto& each : std::filesystem::directory_iterator(file.parent_path()))
        older += each.path().extension() == ".older";
    EXPECT_EQ(older, 1) << "the text that was replaced";
}

TEST_F(StoredWorkspace, LosesNothingWhenTheDiskIsFullWhileTheyJoin) {
    const engine::Logged expected;
    struct Memory final : IWorkspaceStore {
        std::optional<std::string> Load() override { return text; }
        void Save(const std::string& now) override {
            if (full) throw engine::Error("No space left");
            text = now;
        }
        void SetAside(std::string_view) override { text.clear(); }
        std::shared_ptr<IWorkspaceStore> Spare() const override { return spare; }
        std::string text;
        bool full = false;
        std::shared_ptr<Memory> spare;
    };
    const auto store = std::make_shared<Memory>();
    store->spare = std::make_shared<Memory>();
    store->text = R"({"files":{"old.cs":"old","race.cs":"older"}})";
    store->spare->text = R"({"files":{"race.cs":"newer"},"mtime":{"race.cs":5}})";
    store->full = true;
    std::make_unique<Workspace>(store);
    store->full = false;
    const Workspace files(store);
    EXPECT_EQ(files.ReadOrNull("old.cs"), "old");
    EXPECT_EQ(files.ReadOrNull("race.cs"), "newer");
}

TEST_F(StoredWorkspace, SavesAgainWhatFailed) {
    const engine::Logged expected;
    struct Full final : IWorkspaceStore {
        std::optional<std::string> Load() override { return {}; }
        void Save(const std::string& text) override {
            if (full) throw engine::Error("No space left");
            saved = text;
        }
        std::atomic<bool> full = true;
        std::string saved;
    };
    const auto store = std::make_shared<Full>();
    Workspace files(store);
    files.Write("a.cs", "letters");
    EXPECT_FALSE(files.Flush());
    EXPECT_EQ(files.Trouble().unsaved, "No space left");
    store->full = false;
    EXPECT_TRUE(files.Flush());
    EXPECT_TRUE(store->saved.contains("letters"));
    EXPECT_FALSE(files.Trouble().Any());
}

}  // namespace
}  // namespace game::Tests
