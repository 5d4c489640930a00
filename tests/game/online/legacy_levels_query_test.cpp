#include "game/levels/files/legacy_levels_query.h"

#include "game/data/store/levels.h"
#include "game/online/community/legacy_content.h"
#include "tests/game/data/database_fixture.h"

using namespace engine;
using namespace game;

namespace {

using LegacyLevels = DatabaseTest;

TEST_F(LegacyLevels, ComeInPagesAndAreLockedUntilReached) {
    Database::SetUnlockedLevel(18);
    const auto query = std::make_shared<LegacyLevelsQuery>(std::vector<Ref<Texture>>(40, &Texture::White()));
    std::vector<std::size_t> sizes;
    std::vector<std::shared_ptr<LegacyGameContent>> arenas;
    for (PageToken next; !next.IsEnd();) {
        const auto page = Await(query->Q(next, 16)).Value();
        sizes.push_back(page.data.size());
        for (const Content& item : page.data) arenas.push_back(std::dynamic_pointer_cast<LegacyGameContent>(item));
        next = page.next;
    }
    ASSERT_EQ(sizes, (std::vector<std::size_t>{16, 16, 8}));
    EXPECT_EQ(arenas[17]->Title(), Database::Level(18)->levelName);
    EXPECT_FALSE(arenas[17]->TryGetModule<ILockedForClient>());
    EXPECT_TRUE(arenas[39]->TryGetModule<ILockedForClient>());
    EXPECT_TRUE(arenas[39]->TryGetModule<IPreviewImageSource>());
}

}  // namespace
