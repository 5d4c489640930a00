#include "game/levels/files/legacy_levels_query.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "game/data/store/levels.h"
#include "game/online/community/legacy_content.h"

using namespace engine;

namespace game {

constexpr int kArenas = 40;

LegacyLevelsQuery::LegacyLevelsQuery(std::vector<Ref<Texture>> thumbnails) : legacyThumnails_(std::move(thumbnails)) {
    if (std::ssize(legacyThumnails_) != kArenas)
        Log::Error(fmt::format("Thumbnail count mismatch. Provided {}, expected {}.", legacyThumnails_.size(), kArenas));
}

int LegacyLevelsQuery::Count() const { return kArenas; }

Task<std::vector<Content>> LegacyLevelsQuery::Query(int offset, int count, Cancel) {
    const auto unlocked = Database::FindUnlockedLevels();
    std::vector<Content> items;
    for (int index = offset; index < offset + count; index++) {
        const LevelAsset* const arena = Database::Level(index + 1);
        if (!arena) continue;
        const auto item = std::make_shared<LegacyGameContent>(arena->oid, arena->levelName, "VYR GAMES");
        if (Texture* picture = index < std::ssize(legacyThumnails_) ? legacyThumnails_[std::size_t(index)].Get() : nullptr)
            item->BindModule<IPreviewImageSource>(std::make_shared<PreviewImageSourceImpl>(picture));
        else Log::Error(fmt::format("No thumbnail was assigned for legacy level at index {}", index));
        if (std::ranges::find(unlocked, arena->oid, &LevelAsset::oid) == unlocked.end())
            item->BindModule<ILockedForClient>(std::make_shared<LockedForClientImpl>(true));
        items.push_back(item);
    }
    co_return items;
}

}  // namespace game
