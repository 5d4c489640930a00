#include "game/replay/assets/replay_giphy.h"

#include <fmt/format.h>

#include <map>
#include <optional>

#include "engine/core/lifecycle.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/net/web.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/budgets.h"
#include "game/framework/util/trim.h"
#include "game/replay/library/cloud.h"
#include "game/replay/library/frame_sheet.h"
#include "game/replay/overlay/pictures.h"

using namespace engine;

namespace game::ReplayGiphy {
namespace {

constexpr std::string_view kPrefix = "giphy:", kRateLimited = "GIPHY_RATE_LIMITED";
constexpr const char* kMediaHost = "https://media.giphy.com";
constexpr double kPause = 60, kDownloadSeconds = 15;
constexpr std::size_t kLongestQuery = 50;
constexpr int64_t kLargestFile = 8 << 20;
constexpr int kMostFrames = 30, kLargestSide = 256, kThumbSide = 200;

std::optional<std::vector<Theme>> themes;
std::map<std::string, Page> searches;
double blockedUntil = 0;

std::vector<Sticker> StickersIn(const Parse::Data& list) {
    std::vector<Sticker> stickers;
    for (const Parse::Data& each : list.List())
        if (!each["id"].Text().empty()) stickers.push_back({each["id"].Text(), each["title"].Text()});
    return stickers;
}

Task<Response<overlays::StickerFrames>> Fetch(std::string id, const char* file, int frames, int side, Cancel end) {
    if (id.empty()) co_return ArgumentError("Not a GIPHY sticker: " + std::string(kPrefix));
    const std::string url = fmt::format("{}/media/{}/{}", kMediaHost, Web::Escape(id), file);
    const WebReply reply =
        co_await Web::Send({.url = url, .limit = kDownloadSeconds, .largest = kLargestFile}, std::move(end));
    if (reply.end != WebEnd::Ok) co_return Error(fmt::format("GIPHY request failed ({}): {}", reply.status, reply.error));
    try {
        const auto sheet = co_await Workers::Run(
            [gif = reply.body, frames, side] { return FrameSheet::Pack(ReadGif(gif, Budgets::kThumbnail), frames, side); });
        Texture& texture = Texture::Create("ReplayGiphy", std::span(&sheet.image, 1));
        texture.SetWrapping(Wrap::Clamp);
        co_return overlays::StickerFrames{&texture, sheet.frames, sheet.cols, sheet.rows, sheet.fps, 1};
    } catch (const std::exception&) {
        co_return std::current_exception();
    }
}

Task<Response<overlays::StickerFrames>> Resolve(std::string media, Cancel end) {
    return Fetch(media.substr(kPrefix.size()), "200.gif", kMostFrames, kLargestSide, std::move(end));
}

const StartupHook begin{Startup::BeforeFirstScene, [] {
                            themes.reset(), searches.clear(), blockedUntil = 0;
                            overlays::RegisterStickerSource(std::string(kPrefix), &Resolve);
                        }};

std::string Lang() {
    const std::string code(Language::ISOCode());
    return code == "zh" ? "zh-CN" : code == "zh-Hant" ? "zh-TW" : code;
}

}  // namespace

bool RateLimited() { return Time::Real() < blockedUntil; }

Task<Response<std::vector<Theme>>> Themes() {
    if (themes) co_return *themes;
    const auto answer = co_await ReplayLibrary::CallAsync("GetGiphyThemes_v1", {});
    if (!answer.Success()) co_return answer.Typeless();
    std::vector<Theme> all;
    for (const Parse::Data& each : answer.Value()["themes"].List())
        if (auto stickers = StickersIn(each["stickers"]); !stickers.empty())
            all.push_back({each["key"].Text(), std::move(stickers)});
    co_return *(themes = std::move(all));
}

Task<Response<Page>> Search(std::string query, int offset) {
    query = std::string(Trim(query)).substr(0, kLongestQuery);
    if (query.empty()) co_return ArgumentError("Empty GIPHY search");
    if (RateLimited()) co_return InvalidOperation(std::string(kRateLimited));
    const std::string key = fmt::format("{}|{}", query, offset);
    if (const auto found = searches.find(key); found != searches.end()) co_return found->second;
    const auto answer =
        co_await ReplayLibrary::CallAsync("SearchGiphy_v1", {{"query", query}, {"offset", offset}, {"lang", Lang()}});
    if (!answer.Success()) {
        if (MessageOf(answer.Exception()).contains(kRateLimited)) blockedUntil = Time::Real() + kPause;
        co_return answer.Typeless();
    }
    const Parse::Map& result = answer.Value();
    co_return searches[key] = {StickersIn(result["stickers"]), result["next"].Int(), ReplayLibrary::Flag(result, "more")};
}

Task<Response<Ref<Texture>>> LoadThumb(std::string id, Cancel end) {
    const auto still = co_await Fetch(std::move(id), "200_s.gif", 1, kThumbSide, std::move(end));
    co_return still.Cast([](const overlays::StickerFrames& frames) { return frames.texture; });
}

}  // namespace game::ReplayGiphy
