#pragma once

#include "game/online/community/content.h"
#include "game/online/community/paged_query.h"
#include "game/online/worlds/build_world_client.h"

namespace game {

// A world as an entry in lists: its name, the level that it was made from, and whether only its owner can see it.
class BuildWorldContent final : public ICommunityContent,
                                public IPreviewImageSource,
                                public std::enable_shared_from_this<BuildWorldContent> {
public:
    explicit BuildWorldContent(BuildWorldInfo world) : world(std::move(world)) {}
    const BuildWorldInfo world;

    std::string ContentObjectID() const override { return world.objectId; }
    std::string Title() const override;
    std::string Description() const override;
    float Rating() const override { return 0; }
    std::string OwnerUserID() const override { return world.ownerObjectId; }
    std::string OwnerUsername() const override { return world.ownerName; }
    // The world's own picture, or else that of the level it stands on
    engine::Task<Response<Image>> GetImageAsync(engine::Cancel) override;

private:
    engine::Parse::Data FindMetadata(std::string_view key) const override;
};

class BuildWorldPagedQuery final : public IPagedQuery<Content> {
public:
    engine::Task<Response<PagedResult<Content>>> Q(PageToken cursor, int size, engine::Cancel = {},
                                                   ErrorDisplayOptions = ErrorDisplayOptions::None) override;
    bool Renews() const override { return true; }
};

}  // namespace game
