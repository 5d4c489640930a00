#include "game/scripting/ide/template_cache.h"

#include <gtest/gtest.h>

#include "engine/assets/files.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

namespace game::Tests {
namespace {

struct TemplateCache : engine::EngineTest {
    engine::Path file = folder_ / "templates.json";
    std::vector<engine::Promise<std::optional<std::string>>> asked;

    std::shared_ptr<ScriptTemplateCache> Open() {
        return std::make_shared<ScriptTemplateCache>(file, [this] { return Wait(asked.emplace_back()); });
    }
    static engine::Task<std::optional<std::string>> Wait(engine::Promise<std::optional<std::string>> answer) {
        co_return co_await answer;
    }
    static std::string Keys(ScriptTemplateCache& cache) {
        std::string keys;
        if (const ScriptTemplateCatalog* const catalog = cache.Catalog())
            for (const ScriptTemplate& each : catalog->Templates()) keys += each.resource + " ";
        return keys;
    }
};

TEST_F(TemplateCache, ReplacesWhatItHadAndKeepsItForTheNextStart) {
    const auto opened = Open();
    ScriptTemplateCache& cache = *opened;
    EXPECT_EQ(cache.Catalog(), nullptr);
    int changes = 0;
    const engine::Subscription counts = cache.changed.Add([&] {
        changes++;
        EXPECT_FALSE(cache.Downloading());
    });
    const auto download = [&](std::optional<std::string> text) {
        cache.DownloadAsync();
        cache.DownloadAsync();  // uses the download that is already running
        EXPECT_TRUE(cache.Downloading());
        asked.back().TrySet(std::move(text));
        Frame();
    };
    download(R"([{"key": "Tag"}, {"key": "Hill"}])");
    EXPECT_EQ(Keys(cache), "Tag Hill ");
    download(R"([{"key": "Race"}])");
    EXPECT_EQ(Keys(cache), "Race ");
    download(std::nullopt);
    EXPECT_EQ(Keys(cache), "Race ");
    EXPECT_EQ(changes, 3);
    EXPECT_EQ(asked.size(), 3u);

    EXPECT_EQ(Keys(*Open()), "Race ");
}

TEST_F(TemplateCache, StaysAsItIsWhenATextCannotBeRead) {
    const engine::Logged expected;
    engine::Files::Replace(file, engine::AsBytes(R"([{"key": "Tag"}])"));
    const auto opened = Open();
    ScriptTemplateCache& cache = *opened;
    const engine::Task<>& download = cache.DownloadAsync();
    asked.back().TrySet(R"([{"label": "without a key"}])");
    Frame();
    EXPECT_TRUE(download.Done());
    EXPECT_EQ(Keys(cache), "Tag ");
    EXPECT_TRUE(engine::AsText(*engine::Files::Read(file)).contains("Tag"));
}

}  // namespace
}  // namespace game::Tests
