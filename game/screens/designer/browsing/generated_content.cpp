#include "game/screens/designer/browsing/generated_content.h"

#include <charconv>
#include <functional>
#include <map>

#include <fmt/format.h>

#include "engine/net/parse/query.h"
#include "engine/render/texture.h"
#include "game/driving/livery/livery_textures.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/online/generation/generic_images.h"
#include "game/online/generation/pictures_here.h"
#include "game/online/levels/file_images.h"
#include "game/screens/designer/browsing/generation_browser.h"
#include "game/screens/designer/prompts.h"

using namespace engine;

namespace game {
namespace {

constexpr int kShownPrompt = 40;

ResourceHandle<Texture> Held(Ref<Texture> texture) {
    return ResourceHandle<Texture>::FromManagedResource(texture.Get(), [](Texture* old) { Destroy(old); });
}

std::string Joined(const std::string& age, const std::string& detail) {
    return Language::Joined({age, age.empty() || detail.empty() ? "" : " · ", detail});
}

std::string AgeOf(const Parse::Record& record) {
    return record.Created() ? FormatTimeAgo(*record.Created(), DateTime::Now()) : "";
}

// Pages by how many came before: equal dates and names then neither repeat nor get lost.
class OffsetQuery final : public ContentPages {
public:
    using Page = Task<std::vector<std::shared_ptr<ICommunityContent>>>;
    explicit OffsetQuery(std::function<Page(int first, int count, Cancel)> read) : read_(std::move(read)) {}

    Task<Response<PagedResult<std::shared_ptr<ICommunityContent>>>> Q(PageToken cursor, int size, Cancel cancel,
                                                                      ErrorDisplayOptions) override {
        int first = 0;
        const std::string from = cursor.token();
        std::from_chars(from.data(), from.data() + from.size(), first);
        try {
            PagedResult<std::shared_ptr<ICommunityContent>> page;
            page.data = co_await read_(first, size, cancel);
            page.next = int(page.data.size()) < size ? PageToken::End() : PageToken(std::to_string(first + size));
            co_return page;
        } catch (const std::exception&) {
            co_return std::current_exception();
        }
    }

private:
    std::function<Page(int, int, Cancel)> read_;
};

Task<Response<IPreviewImageSource::Image>> LiveryImage(std::shared_ptr<ZOZizizaEvent> event, Cancel cancel) {
    if (!event->iconFile().url.empty())
        co_return co_await ParseFileImageSourceUtil::GetImageAsync(event->iconFile(), CloudFuncOptions::UseLocalCache,
                                                                   std::move(cancel));
    const Ref<Texture> thumb =
        co_await ZOZizizaClient::LoadLiveryThumb(event->Id(), event->resultFileThumb(), std::move(cancel));
    if (!thumb) co_return Response<IPreviewImageSource::Image>::Failure();
    co_return Held(thumb);
}

Task<Response<IPreviewImageSource::Image>> GenericImage(std::shared_ptr<AIGenericEvent> event, Cancel cancel) {
    auto thumb = co_await AIGenericClient::LoadThumb(event, cancel);
    if (!thumb.Success() && !event->resultImage().url.empty())
        thumb = co_await AIGenericClient::LoadThumbFromUrl(event->resultImage().url, event->Id(), cancel);
    if (!thumb.Success()) co_return thumb.Typeless();
    if (!thumb.Value()) co_return Response<IPreviewImageSource::Image>::Failure();
    co_return Held(thumb.Value());
}

OffsetQuery::Page ReadGeneric(GenericFilter filter, int first, int count, Cancel cancel) {
    const auto user = ParseAccountAPI::User();
    if (!user) throw InvalidOperation("Not logged in");
    const std::string name = filter.targetKey == "poster" ? "truckName" : "userPrompt";
    Parse::Query query;
    query.Equal("targetKey", filter.targetKey).Equal("status", "complete").Limit(count);
    if (!filter.maker.empty()) {
        const std::vector<std::string> ids = PicturesHere::Of(filter.maker, filter.targetKey);
        query.In("objectId", {ids.begin(), ids.end()});
    } else {
        query.Equal("user", user);
        if (!filter.userPrompt.empty()) query.Equal("userPrompt", filter.userPrompt);
    }
    if (filter.alphabetical) query.Exists(name).Alphabetical(name).Skip(first);
    else query.Newest("createdAt").Skip(first);
    std::vector<std::shared_ptr<ICommunityContent>> found;
    for (const auto& event : co_await query.Find<AIGenericEvent>(std::move(cancel))) {
        PicturesHere::Note(*event);
        found.push_back(std::make_shared<AIGenericEventContent>(event, filter.maker));
    }
    co_return found;
}

OffsetQuery::Page ReadLiveries(LiveryFilter filter, int first, int count, Cancel cancel) {
    Parse::Query query;
    query.Equal("prefabName", filter.prefabName).Equal("status", "complete");
    if (filter.archived) query.Equal("user", ParseAccountAPI::User()).Exists("archivedAt");
    else query.Missing("archivedAt");
    query.NotEqual("moderationStatus", "deleted");
    if (!filter.showEdits) query.Missing("parentEvent");
    if (!filter.search.empty()) query.Contains("truckName", filter.search);
    const auto events = co_await query.Newest("createdAt").Skip(first).Limit(count).Find<ZOZizizaEvent>(cancel);

    std::map<std::string, int> edits;
    if (!filter.showEdits && !events.empty()) {
        std::vector<Parse::Data> ids;
        for (const auto& event : events) ids.emplace_back(event->Id());
        Parse::Query counting;
        counting.In("parentEvent", std::move(ids)).Equal("status", "complete").Missing("archivedAt");
        counting.NotEqual("moderationStatus", "deleted");
        for (const auto& edit : co_await counting.Only({"parentEvent"}).Limit(1000).Find<ZOZizizaEvent>(cancel))
            edits[edit->parentEvent()]++;
    }
    std::vector<std::shared_ptr<ICommunityContent>> found;
    for (const auto& event : events) found.push_back(std::make_shared<LiveryContent>(event, edits[event->Id()]));
    co_return found;
}

}  // namespace

std::string AIGenericEventContent::Title() const {
    if (!event->userPrompt().empty()) return event->userPrompt();
    if (maker.empty()) return Said("(no prompt)");
    return event->truckName().empty() ? Ownership::NameOf(maker) : event->truckName();  // only its maker may read the prompt
}
std::string AIGenericEventContent::Description() const { return AgeOf(*event); }
Task<Response<IPreviewImageSource::Image>> AIGenericEventContent::GetImageAsync(Cancel cancel) {
    return GenericImage(event, std::move(cancel));
}

std::string LiveryContent::Title() const { return event->truckName().empty() ? Said("Unnamed") : event->truckName(); }
std::string LiveryContent::Description() const {
    if (event->IsEdit()) {
        const std::string change = TruncatePrompt(event->editPrompt(), kShownPrompt - 1);
        const std::string edit = Said("edit");
        return Joined(AgeOf(*event), change.empty() ? edit : Language::Joined({edit, ": ", change}));
    }
    std::string detail = TruncatePrompt(StripNamePlacement(event->userPrompt()), kShownPrompt - 1);
    if (detail.empty() && editCount > 0) {
        const char* const edits = editCount == 1 ? "edit" : "edits";
        detail = Language::Joined({std::to_string(editCount), " ", Said(edits)});
    }
    return Joined(AgeOf(*event), detail);
}
Task<Response<IPreviewImageSource::Image>> LiveryContent::GetImageAsync(Cancel cancel) {
    return LiveryImage(event, std::move(cancel));
}

std::shared_ptr<ContentPages> QueryGenericEvents(GenericFilter filter) {
    return std::make_shared<OffsetQuery>(
        [filter](int first, int count, Cancel cancel) { return ReadGeneric(filter, first, count, std::move(cancel)); });
}
std::shared_ptr<ContentPages> QueryLiveries(LiveryFilter filter) {
    return std::make_shared<OffsetQuery>(
        [filter](int first, int count, Cancel cancel) { return ReadLiveries(filter, first, count, std::move(cancel)); });
}

}  // namespace game
