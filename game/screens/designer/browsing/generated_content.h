#pragma once

#include "game/online/community/content.h"
#include "game/online/community/paged_query.h"
#include "game/online/generation/records.h"

namespace game {

// Generated pictures as browsers show them.
class GeneratedContent : public ICommunityContent, public IPreviewImageSource {
public:
    float Rating() const override { return 0; }
    std::string OwnerUserID() const override { return {}; }
    std::string OwnerUsername() const override { return {}; }

protected:
    engine::Parse::Data FindMetadata(std::string_view) const override { return {}; }
};

class AIGenericEventContent final : public GeneratedContent {
public:
    explicit AIGenericEventContent(std::shared_ptr<AIGenericEvent> made, std::string maker = {})
        : event(std::move(made)), maker(std::move(maker)) {}
    const std::shared_ptr<AIGenericEvent> event;
    const std::string maker;  // the account of another player; empty: this player

    std::string ContentObjectID() const override { return event->Id(); }
    std::string Title() const override;
    std::string Description() const override;
    engine::Task<Response<Image>> GetImageAsync(engine::Cancel) override;
};

class LiveryContent final : public GeneratedContent {
public:
    LiveryContent(std::shared_ptr<ZOZizizaEvent> made, int edits) : event(std::move(made)), editCount(edits) {}
    const std::shared_ptr<ZOZizizaEvent> event;
    const int editCount;  // how many pictures were made by changing this one

    std::string ContentObjectID() const override { return event->Id(); }
    std::string Title() const override;
    std::string Description() const override;
    engine::Task<Response<Image>> GetImageAsync(engine::Cancel) override;
};

using ContentPages = IPagedQuery<std::shared_ptr<ICommunityContent>>;

// Finds finished pictures of the signed-in player, or of `maker`, another account on this machine.
struct GenericFilter {
    std::string targetKey, userPrompt;
    bool alphabetical = false;
    std::string maker = {};
};
std::shared_ptr<ContentPages> QueryGenericEvents(GenericFilter);

struct LiveryFilter {
    std::string prefabName, search;
    bool showEdits = false, archived = false;  // archived: shows what the player has archived. That is deleted after a week
};
std::shared_ptr<ContentPages> QueryLiveries(LiveryFilter);

}  // namespace game
