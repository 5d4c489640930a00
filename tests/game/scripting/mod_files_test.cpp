#include <gtest/gtest.h>

#include "game/scripting/ide/mods/drafts.h"
#include "game/scripting/ide/mods/sync.h"
#include "game/scripting/ide/mods/workspace_paths.h"

namespace game::Tests {
namespace {

struct Entry {
    std::string id, name, source;
    TextMap files{};
    std::string path{};
};

struct Level final : IScriptSourceStore {
    void Add(Entry entry) { entries.push_back(std::make_shared<Entry>(std::move(entry))), Assign(); }
    void Assign() { ModWorkspacePaths::Assign(entries, ModWorkspacePaths::ModsFolder); }
    Entry* Find(const std::string& id) const {
        for (const auto& each : entries)
            if (each->id == id) return each.get();
        return nullptr;
    }

    std::optional<std::string> TryGet(const std::string& id) const override {
        return Find(id) ? std::optional(Find(id)->source) : std::nullopt;
    }
    void Set(const std::string& id, std::string source) override { Find(id)->source = std::move(source); }
    std::optional<std::string> PathOf(const std::string& id) const override {
        return Find(id) ? std::optional(Find(id)->path) : std::nullopt;
    }
    TextMap FilesOf(const std::string& id) const override { return Find(id)->files; }
    void SetFile(const std::string& id, const std::string& name, std::optional<std::string> content) override {
        if (content) Find(id)->files[name] = *content;
        else Find(id)->files.erase(name);
    }

    std::vector<std::shared_ptr<Entry>> entries;
};

struct ModFiles : testing::Test {
    ModFiles() {
        level.Add({"a", "Lava Rain!", "old", {{"hud.uxml", "<a/>"}}});
        level.Add({"b", "lava rain", "other"});
        sync.BindMissing({"a", "b"});
    }

    Level level;
    Workspace files;
    ModWorkspaceSync sync{files, level};
};

TEST_F(ModFiles, EachScriptHasFilesOfItsOwn) {
    EXPECT_EQ(files.FilesUnder(""), (std::vector<std::string>{"Level/Mods/Lava_Rain.cs", "Level/Mods/Lava_Rain/hud.uxml",
                                                              "Level/Mods/lava_rain_2.cs"}));
    EXPECT_EQ(sync.EntryIdForFile("\\Level\\Mods\\Lava_Rain\\hud.uxml"), "a");
    EXPECT_EQ(sync.EntryIdForFile("Level/Mods/Lava.cs"), "");
}

TEST_F(ModFiles, EditsGoBothWaysAndTheAuthorsWin) {
    files.Write("Level/Mods/Lava_Rain.cs", "typed");
    files.Write("Level/Mods/Lava_Rain/new.uss", "a {}");
    files.Delete("Level/Mods/Lava_Rain/hud.uxml");
    level.Find("a")->source = "changed in the game";
    level.Find("b")->source = "changed there alone";
    sync.Sync();
    EXPECT_EQ(level.Find("a")->source, "typed");
    EXPECT_EQ(level.Find("a")->files, (TextMap{{"new.uss", "a {}"}}));
    EXPECT_EQ(files.ReadOrNull("Level/Mods/lava_rain_2.cs"), "changed there alone");
    const int64_t revision = files.Revision();
    sync.Sync();
    EXPECT_EQ(files.Revision(), revision);  // nothing has changed, so nothing is written
}

TEST_F(ModFiles, ARenameTakesAlongWhatWasJustTyped) {
    files.Write("Level/Mods/Lava_Rain.cs", "typed");
    files.Write("Level/Mods/lava_rain_2.cs", "typed too");
    std::swap(level.Find("a")->name, level.Find("b")->name);  // each file gets the path of the other one
    std::swap(level.entries[0], level.entries[1]);
    level.Find("a")->name = "Lava rain", level.Find("b")->name = "Lava rain";
    level.Assign();
    sync.Sync();
    sync.Sync();
    EXPECT_EQ(level.Find("a")->source, "typed");
    EXPECT_EQ(level.Find("b")->source, "typed too");
    for (const char* id : {"a", "b"})
        EXPECT_EQ(files.ReadOrNull(level.Find(id)->path), level.Find(id)->source) << level.Find(id)->path;
}

TEST_F(ModFiles, WhatACrashLeftIsKeptBeforeTheLevelReplacesIt) {
    std::vector<std::string> kept;
    const auto open = [&] {
        ModWorkspaceSync again(files, level);
        again.replacing = [&](const std::string& path, const std::string& source, const TextMap& others) {
            kept.push_back(path + ":" + source + ":" + std::to_string(others.size()));
        };
        again.BindMissing({"a", "b"});
    };
    files.Write("Level/Mods/Lava_Rain.cs", "typed");
    open();
    open();
    EXPECT_EQ(kept, std::vector<std::string>{"Level/Mods/Lava_Rain.cs:typed:1"});
    EXPECT_EQ(files.ReadOrNull("Level/Mods/Lava_Rain.cs"), "old");
}

TEST_F(ModFiles, WhatLeavesTheLevelBecomesADraft) {
    const auto moved = [&] { return files.FilesUnder("Drafts"); };
    std::string added;
    ModDrafts drafts(files, files, [&](std::string_view kind, std::string source, std::string name, TextMap) {
        added = std::string(kind) + ":" + name + ":" + source;
        return std::optional<std::string>("new");
    });
    for (int visit = 0; visit < 3; visit++) {  // opens and closes the same level several times
        files.Write("Level/Mods/Lava_Rain.cs", "old");
        files.Write("Level/Mods/Lava_Rain/hud.uxml", "<a/>");
        drafts.MoveStrayFiles({"Level/Mods/lava_rain_2.cs"});
    }
    EXPECT_EQ(moved(), (std::vector<std::string>{"Drafts/Mods/Lava_Rain.cs", "Drafts/Mods/Lava_Rain/hud.uxml"}));
    EXPECT_FALSE(files.Exists("Level/Mods/Lava_Rain.cs"));

    drafts.Save("Level/Mods/Lava_Rain.cs", "another", {});
    EXPECT_EQ(drafts.List("lava").size(), 2u);
    EXPECT_EQ(drafts.Item("Drafts/Mods/Lava_Rain_2.cs")->files[0].content, "another");
    EXPECT_EQ(drafts.Add("Drafts/Mods/Lava_Rain.cs", ""), "new");
    EXPECT_EQ(added, "mod:Lava Rain:old");
    EXPECT_EQ(moved(), std::vector<std::string>{"Drafts/Mods/Lava_Rain_2.cs"});
}

}  // namespace
}  // namespace game::Tests
