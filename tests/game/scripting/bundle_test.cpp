#include <gtest/gtest.h>

#include "game/scripting/ide/bundle/manifest.h"

namespace game::Tests {
namespace {

ScriptBundleManifest Sound() {
    ScriptBundleManifest manifest{.gameId = "krb", .bundleId = std::string(32, 'a'), .gameVersion = "1.0"};
    ScriptBundleAi& ai = manifest.scriptConfig.ai.emplace();
    ai.kinds = {{{"mode", "game modes", "Level/Modes/"}, {"mod", "mods"}}};
    ai.templates = {
        {.kind = "mode", .label = "Tag", .source = "int a;", .tags = {"chase"}, .files = {{"hud.uxml", "<UXML/>"}}}};
    ai.synonyms = {{"truck", {"car", "vehicle"}}};
    return manifest;
}

TEST(ScriptBundle, NamesTheFirstProblem) {
    EXPECT_EQ(Sound().Problem(), std::nullopt);
    using Manifest = ScriptBundleManifest;
    const auto withFile = [](const char* path, const char* text) {
        return [=](Manifest& m) { m.scriptConfig.ai->templates[0].files = {{path, text}}; };
    };
    const std::pair<std::function<void(Manifest&)>, const char*> cases[]{
        {[](Manifest& m) { m.gameId = "-krb"; }, "gameId is required"},
        {[](Manifest& m) { m.gameId = std::string(33, 'a'); }, "gameId is required"},
        {[](Manifest& m) { m.bundleId = std::string(32, 'A'); }, "bundleId must be 32 lowercase hex characters."},
        {[](Manifest& m) { m.ideApi = 0; }, "ideApi must be 1 or more."},
        {[](Manifest& m) { m.gameVersion = " "; }, "gameVersion is required"},
        {[](Manifest& m) { m.scriptConfig.ai->kinds->clear(); }, "scriptConfig.ai.kinds must have 1-16 entries."},
        {[](Manifest& m) { m.scriptConfig.ai->kinds->at(1).id = "mode"; }, "must be unique"},
        {[](Manifest& m) { m.scriptConfig.ai->kinds->at(0).pathPrefix = ""; }, "at most one kind may have no pathPrefix"},
        {[](Manifest& m) { m.scriptConfig.ai->kinds->at(1).contract.assign(2001, 'x'); }, "'mod': label (64)"},
        {[](Manifest& m) { m.scriptConfig.ai->synonyms["a"] = {" "}; }, "scriptConfig.ai.synonyms: at most 200"},
        {[](Manifest& m) { m.scriptConfig.ai->templates[0].kind = "map"; }, "'Tag': kind 'map' is not one of"},
        {[](Manifest& m) { m.scriptConfig.ai->templates[0].description.assign(301, 'x'); }, "longer than 300"},
        {withFile("../hud.uxml", "a"), "files are at most 4"},
        {withFile("a\\hud.uxml", "a"), "files are at most 4"},
        {withFile("/hud.uxml", "a"), "files are at most 4"},
        {withFile("hud.svg", "a"), "files are at most 4"},
        {withFile("hud.USS", ""), "files are at most 4"},
        {withFile("parts/hud.USS", "a"), ""},
    };
    for (const auto& [spoil, problem] : cases) {
        Manifest manifest = Sound();
        spoil(manifest);
        if (*problem)
            EXPECT_TRUE(manifest.Problem().value_or("").contains(problem)) << problem << manifest.Problem().value_or("");
        else EXPECT_EQ(manifest.Problem(), std::nullopt);
    }
}

TEST(ScriptBundle, ComesBackFromItsText) {
    ScriptBundleManifest manifest = Sound();
    manifest.scriptConfig.commands = {{"stop", "Stop", "End it.", {{"why", "Why", "", "bored", true}}}};
    manifest.scriptConfig.limits = ScriptExecutionLimits{.maxInstructions = 5'000'000'000, .wallClockBudgetMs = 2.5};
    manifest.scriptConfig.policyJson = R"({"allowedTypes":["A"]})";
    const std::string text = manifest.ToJson();
    EXPECT_TRUE(text.starts_with(R"({"gameId":"krb","bundleId":"aaaa)")) << text;
    EXPECT_TRUE(text.contains(R"("policy":{"allowedTypes":["A"]},"limits":{"maxInstructions":5000000000,)")) << text;
    EXPECT_FALSE(text.contains("universe"));
    EXPECT_EQ(ScriptBundleManifest::Parse(text).ToJson(), text);

    const ScriptBundleManifest nothing = ScriptBundleManifest::Parse(R"({"gameId": 3, "scriptConfig": {"trustLevel": []}})");
    EXPECT_EQ(nothing.ideApi, 0);
    EXPECT_EQ(nothing.scriptConfig.trustLevel, "Untrusted");
    const auto list = ScriptBundleManifest::Parse(R"({"scriptConfig": {"ai": {"synonyms": {"a": 3}}}})");
    EXPECT_TRUE(list.scriptConfig.ai->Problem().value_or("").contains("synonyms"));
    EXPECT_THROW(ScriptBundleManifest::Parse("{"), engine::FormatError);
}

TEST(ScriptBundle, IsNamedByWhatIsInItsFiles) {
    using Manifest = ScriptBundleManifest;
    // The hash of an empty text.
    EXPECT_EQ(Manifest::ComputeBundleId(Manifest::FileDigests()), "e3b0c44298fc1c149afbf4c8996fb924");
    EXPECT_EQ(Manifest::ComputeBundleId({{"B.dll", "AB"}, {"a.dll", "cd"}}),
              Manifest::ComputeBundleId({{"A.dll", "cd"}, {"b.dll", "ab"}}));
    EXPECT_NE(Manifest::ComputeBundleId({{"a", "1"}, {"A", "2"}}), Manifest::ComputeBundleId({{"a", "2"}, {"A", "1"}}));
}

}  // namespace
}  // namespace game::Tests
