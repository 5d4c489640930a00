#include "game/qa/support/pictures.h"

#include <map>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/net/base64.h"
#include "engine/render/texture.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/framework/io/json.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/util/random_id.h"
#include "game/framework/util/small_letters.h"
#include "game/qa/client/snagwire_http.h"
#include "game/screens/designer/references/picture_edits.h"

using namespace engine;

namespace game {
namespace {

constexpr double kLimit = 30, kAgainAfter = 20;         // seconds for a picture, and from a failure to the next try
constexpr int kLargestSent = 2560, kLongestSide = 800;  // pixels
constexpr int kAtATime = 3, kLookEveryMs = 200;

class Picture {
public:
    Picture() = default;
    Picture(const Picture&) = delete;
    ~Picture() { Destroy(texture_.Get()); }

    Texture* Get() const { return texture_.Get(); }
    void Take(Image image) { texture_ = &TextureOf("support picture", std::move(image)); }
    void Want(const std::string& url) {
        if (!texture_ && loading_.Done() && Time::Real() >= next_) loading_ = Load(this, url);
    }

private:
    static Task<> Load(Picture*, std::string url);  // stops when the picture is destroyed

    Ref<Texture> texture_;
    double next_ = 0;
    Task<> loading_;
};

Task<> Picture::Load(Picture* self, std::string url) {
    static Gate few(kAtATime);
    const Gate::Place place = co_await few.Enter();
    auto result = co_await SnagwireHttp::Get(url, kLimit);
    auto image = co_await Workers::Run([sent = result.ok ? std::move(result.body) : "{}"]() -> std::optional<Image> {
        const auto file = FromBase64(Json::ParseObject(sent).GetString("data"));
        const auto whole = file ? ReadImage(*file, {.side = kLargestSent}) : std::nullopt;
        if (!whole) return {};
        return ScaledToFit(*whole, kLongestSide);
    });
    if (image) co_return self->Take(*std::move(image));
    self->next_ = Time::Real() + kAgainAfter;
    Log::Warning("[Snagwire.FeedbackBoard] image download failed: " + url);
}

std::shared_ptr<Picture> At(const std::string& url) {
    static std::map<std::string, std::weak_ptr<Picture>> all;
    std::erase_if(all, [](const auto& each) { return each.second.expired(); });
    auto picture = all[url].lock();
    if (!picture) all[url] = picture = std::make_shared<Picture>();
    return picture;
}

// Opens the picture as it was sent, in the player's own program, where small letters can be read.
Task<> OpenWhole(std::string url) {
    const auto result = co_await SnagwireHttp::Get(url, kLimit);
    const std::optional<Bytes> file =
        result.ok ? FromBase64(Json::ParseObject(result.body).GetString("data")) : std::optional<Bytes>();
    if (!file || !ReadImage(*file, {.side = kLargestSent}))
        co_return Log::Warning("[Snagwire.FeedbackBoard] open media failed: " + url);
    const Path place = Files::In(Application::Info().cache, "qz_media_" + RandomId() + Path(url).extension().string());
    Files::Replace(place, *file);
    Desktop::OpenFile(place);
}

bool IsInView(const doc::Element& element) {
    const Rect place = element.World();
    if (!(place.width > 0)) return false;  // it has no place yet
    for (doc::Element* above = element.Parent(); above; above = above->Parent()) {
        if (above->Has("hidden")) return false;
        if (auto* const list = dynamic_cast<doc::ScrollView*>(above); list && !list->Viewport().World().Overlaps(place))
            return false;
    }
    return true;
}

}  // namespace

void ShowSupportPicture(doc::Image& image, const std::string& url) {
    const auto picture = At(url);
    image.data = picture;  // keeps the picture as long as the element exists
    const auto show = [at = &image, own = picture.get()] {
        if (own->Get()) at->Set(doc::Picture(own->Get()));
        return bool(own->Get());
    };
    if (show()) return;
    const auto timer = std::make_shared<doc::Timer>();
    *timer = image.Every(
        kLookEveryMs,
        [at = &image, own = picture.get(), url, show, timer] {
            if (show()) timer->Stop();
            else if (IsInView(*at)) own->Want(url);
        },
        kLookEveryMs);
}

std::vector<SupportMedia> SupportMedia::ReadAll(const Json& list) {
    std::vector<SupportMedia> all;
    if (const Json::List* const items = list.AsList())
        for (const Json& each : *items)
            if (const Json::Map* const item = each.AsMap(); item && !item->GetString("url").empty())
                all.push_back({.url = item->GetString("url"),
                               .isFilm = item->GetString("type") == "video" ||
                                         InSmallLetters(item->GetString("mime")).starts_with("video/"),
                               .width = item->GetInt("width"),
                               .height = item->GetInt("height")});
    return all;
}

Json::List SupportMedia::Write(const std::vector<SupportMedia>& all) {
    Json::List list;
    for (const SupportMedia& each : all) {
        Json::Map item{{"type", each.isFilm ? "video" : "image"},
                       {"url", each.url},
                       {"mime", each.isFilm ? "video/mp4" : "image/jpeg"}};
        if (each.width > 0) item.Set("width", each.width);
        if (each.height > 0) item.Set("height", each.height);
        list.push_back(std::move(item));
    }
    return list;
}

void AddSupportPictures(doc::Element& parent, const std::vector<SupportMedia>& media) {
    for (const SupportMedia& each : media) {
        const std::string& url = each.url;
        if (each.isFilm) {
            const auto film = parent.AddNew<doc::Button>("▶");
            film->Class("sent-film");
            film->clicked.Add([url] { SnagwireHttp::OpenServerFile(url); }).Forget();
            continue;
        }
        const auto image = parent.AddNew<doc::Image>();
        image->Class("sent-picture");
        ShowSupportPicture(*image, url);
        const auto open = parent.AddNew<doc::Button>(Said("Open"));
        open->Class("open-picture"), open->Class("hidden");
        open->clicked.Add([url] { OpenWhole(url).Forget(); }).Forget();
        image->Tap([at = image.get(), button = open.get(), large = false]() mutable {
            at->Class("large", large = !large);
            button->Class("hidden", !large);
        });
    }
}

std::shared_ptr<void> KeepSupportPicture(const std::string& url, const Image& image) {
    const auto picture = At(url);
    if (!picture->Get()) picture->Take(ScaledToFit(image, kLongestSide));
    return picture;
}

}  // namespace game
