#include "engine/core/lifecycle.h"
#include "engine/render/image.h"
#include "game/replay/assets/asset_files.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/overlay/pictures.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

class FilmStickersTest : public ScriptedBackendTest {
protected:
    int FramesOf(const std::string& media) {  // 0: the film doesn't contain the sticker, and reports that
        overlays::Pictures pictures(true, "");
        pictures.Media(media);
        RunUntil([&] { return !pictures.Loading(); });
        const overlays::StickerFrames* const sticker = pictures.Media(media);
        EXPECT_EQ(pictures.MissingStickers(), sticker ? 0 : 1) << media;
        return sticker ? sticker->frames : 0;
    }
};

TEST_F(FilmStickersTest, AreThereWithTheServerOff) {
    const Bytes png = WritePng(Image{.width = 8, .height = 4, .bytes = Bytes(8 * 4 * 4)});
    replies_ = {Says(R"({"result":{"assets":[{"id":"fire","url":"https://backend.test/fire.png","frames":2,"cols":2}]}})"),
                Says(AsText(png)), Says(R"({"result":{"assets":{"snake":{"url":"https://backend.test/snake.png"}}}})"),
                Says(AsText(png))};
    EXPECT_EQ(FramesOf("asset:fire"), 2);
    EXPECT_EQ(FramesOf("ai:snake"), 1);

    otherwise_ = Says("", 0);
    StartupHook::Run(Startup::BeforeFirstScene);          // as at the first start on the next day
    std::filesystem::remove_all(AssetFiles::CacheDir());  // the cached files may have been deleted to make room
    EXPECT_EQ(FramesOf("asset:fire"), 2);
    EXPECT_EQ(FramesOf("ai:snake"), 1);
    EXPECT_EQ(FramesOf("ai:never seen"), 0);
    EXPECT_EQ(FramesOf("asset:../../fire"), 0);

    ASSERT_TRUE(ImportedMedia::CollectMedia().Success());
    EXPECT_FALSE(AssetFiles::KeptFile("asset:fire")) << "no replay here uses it";
}

}  // namespace
}  // namespace game
