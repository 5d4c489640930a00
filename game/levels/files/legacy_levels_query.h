#pragma once

#include "game/online/community/content.h"
#include "game/online/community/paged_query.h"

namespace game {

// The arenas of the career as LegacyGameContent, whose State is the arena's OID. Those not reached yet are locked.
class LegacyLevelsQuery final : public LocalPagedQuery<Content> {
public:
    explicit LegacyLevelsQuery(std::vector<engine::Ref<engine::Texture>> thumbnails);  // one for each arena, in their order

private:
    int Count() const override;
    engine::Task<std::vector<Content>> Query(int offset, int count, engine::Cancel) override;

    std::vector<engine::Ref<engine::Texture>> legacyThumnails_;
};

}  // namespace game
