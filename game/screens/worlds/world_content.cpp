#include "game/screens/worlds/world_content.h"

#include "game/framework/localization/language.h"
#include "game/multiplayer/worlds/world_entry.h"
#include "game/online/levels/file_images.h"
#include "game/online/levels/published_level.h"

using namespace engine;

namespace game {

static std::string Say(const LanguageKey& key) { return Language::GetTranslation(key); }

std::string BuildWorldContent::Title() const {
    if (!BuildSessionCoordinator::IsNewerThanOurs(world.lockedNetworkVersion)) return world.name;
    return Language::Joined({Say({"menu_multiplayer_freeroam_update_needed", "Update needed"}), " · ", world.name});
}

std::string BuildWorldContent::Description() const {
    const std::string text =
        world.baseLevelName.empty()
            ? Say({"menu_multiplayer_freeroam_world_default_desc", "Free Roam world"})
            : Say(LanguageKey("menu_multiplayer_freeroam_world_base_map", "Base map: {0}").With(world.baseLevelName));
    if (world.closed) return Language::Joined({text, "  ·  ", Say({"menu_multiplayer_freeroam_world_is_closed", "Closed"})});
    if (!world.listed)
        return Language::Joined({text, "  ·  ", Say({"menu_multiplayer_freeroam_world_is_private", "Private"})});
    return text;
}

Parse::Data BuildWorldContent::FindMetadata(std::string_view key) const {
    return key == "HighestPlayCount" ? Parse::Data(world.players) : Parse::Data();
}

Task<Response<IPreviewImageSource::Image>> BuildWorldContent::GetImageAsync(Cancel cancel) {
    if (!world.screenshotUrl.empty()) {
        const auto own = co_await ParseFileImageSourceUtil::GetImageAsync(Parse::File{"screenshot.jpg", world.screenshotUrl},
                                                                          CloudFuncOptions::None, cancel);
        if (own.Success()) co_return own;
    }
    if (cancel.Requested() || world.baseLevelId.empty() || world.baseLevelId == "EMPTY")
        co_return Response<Image>::Failure();
    const auto level = co_await PublishedLevel::GetById(world.baseLevelId, cancel);
    if (!level.Success() || !level.Value()) co_return Response<Image>::Failure();
    co_return co_await level.Value()->GetImageAsync(cancel);
}

Task<Response<PagedResult<Content>>> BuildWorldPagedQuery::Q(PageToken cursor, int size, Cancel cancel,
                                                             ErrorDisplayOptions) {
    if (cursor.IsEnd()) co_return InvalidOperation("Page cursor is at end.");
    const auto page = co_await BuildWorldClient::ListAsync(cursor.token(), size, cancel);
    if (!page.Success()) co_return page.Typeless();
    PagedResult<Content> result{.data = {},
                                .next = page.Value().nextPage.empty() ? PageToken::End() : PageToken(page.Value().nextPage)};
    for (const BuildWorldInfo& world : page.Value().worlds)
        result.data.push_back(std::make_shared<BuildWorldContent>(world));
    co_return result;
}

}  // namespace game
