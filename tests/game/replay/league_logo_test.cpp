#include "engine/net/web.h"
#include "engine/render/image.h"
#include "engine/render/texture.h"
#include "game/replay/overlay/pictures.h"
#include "tests/engine/net/test_server.h"
#include "tests/game/level_editor/level_fixture.h"

namespace game {
namespace {

class LeagueLogoTest : public LevelTest {};

// The second time, the logos come from the cache.
TEST_F(LeagueLogoTest, EachReplayShowsThatOfItsOwnLeague) {
    std::atomic<int> asked = 0;
    TestServer server([&](TestLine& line) {
        const int side = line.ReadRequest().contains("/large") ? 64 : 32;
        const Bytes picture = WritePng(Image{.width = side, .height = side, .bytes = Bytes(std::size_t(side * side * 4))});
        asked++;
        line.Send("HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + std::to_string(picture.size()) + "\r\n\r\n");
        line.Send(AsText(picture));
    });
    Web::Trust(server.Url(""));
    for (const auto& [path, side] : {std::pair("/small", 32), {"/large", 64}, {"/small", 32}}) {
        overlays::Pictures pictures(true, server.Url(path));
        for (int i = 0; i < 1000 && pictures.Loading(); i++)
            Frame(), std::this_thread::sleep_for(std::chrono::milliseconds(5));
        const Texture* logo = pictures.LogoFor("league");
        ASSERT_TRUE(logo);
        EXPECT_EQ(logo->Width(), side);
    }
    EXPECT_EQ(asked, 2);
}

}  // namespace
}  // namespace game
