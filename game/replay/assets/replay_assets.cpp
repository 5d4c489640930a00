#include "game/replay/assets/replay_assets.h"

#include <algorithm>
#include <optional>

#include "engine/core/lifecycle.h"
#include "engine/net/parse/client.h"
#include "game/framework/localization/language.h"
#include "game/replay/assets/asset_files.h"
#include "game/replay/library/cloud.h"
#include "game/replay/music/sound_clips.h"
#include "game/replay/overlay/pictures.h"

using namespace engine;

namespace game::ReplayAssets {
namespace {

constexpr std::string_view kPrefix = "asset:";
constexpr const char* kLastAnswer = "ReplayAssets";  // the key under which the last answer is stored

std::optional<std::vector<Asset>> assets;
std::vector<Asset> former;  // what the server told last, perhaps on another day; used while it hasn't answered
std::optional<Promise<Response<>>> loading;

std::vector<Asset> Parsed(const Parse::Map& answer) {
    std::vector<Asset> all;
    for (const Parse::Data& each : answer["assets"].List()) {
        Asset asset;
        const std::pair<const char*, std::string Asset::*> kTexts[] = {{"id", &Asset::id},
                                                                       {"kind", &Asset::kind},
                                                                       {"category", &Asset::category},
                                                                       {"name", &Asset::name},
                                                                       {"nameKey", &Asset::nameKey},
                                                                       {"url", &Asset::url},
                                                                       {"thumbUrl", &Asset::thumbUrl},
                                                                       {"credit", &Asset::credit}};
        for (const auto& [key, field] : kTexts) asset.*field = each[key].Text();
        for (const auto& [key, field] :
             {std::pair("frames", &Asset::frames), {"cols", &Asset::cols}, {"rows", &Asset::rows}})
            asset.*field = std::clamp(int(std::clamp(each[key].Number(1), 1., 1000.)), 1, 1000);
        asset.fps = float(each["fps"].Number()), asset.length = float(each["length"].Number());
        if (!asset.id.empty() && !asset.url.empty()) all.push_back(std::move(asset));
    }
    return all;
}

Task<Response<Asset>> Lookup(std::string mediaId) {
    const Response<> loaded = co_await Catalog();
    if (const Asset* found = Find(mediaId)) co_return *found;
    if (!loaded.Success()) co_return loaded;
    co_return Error("No replay asset " + mediaId);
}

AssetFiles::File FileOf(const Asset& asset, Cancel end) {
    return AssetFiles::FileOf(asset.MediaId(), asset.id, asset.url, std::move(end));
}

Task<Response<overlays::StickerFrames>> ResolveSticker(std::string mediaId, Cancel end) {
    const auto asset = co_await Lookup(std::move(mediaId));
    if (!asset.Success()) co_return asset.Typeless();
    const Asset& sticker = asset.Value();
    const auto sheet = co_await AssetFiles::LoadTexture(FileOf(sticker, std::move(end)));
    if (!sheet.Success()) co_return sheet.Typeless();
    co_return overlays::StickerFrames{sheet.Value(), sticker.frames, sticker.cols, sticker.rows, sticker.fps};
}

Task<Response<Ref<AudioClip>>> ResolveSound(std::string mediaId, Cancel end) {
    const auto asset = co_await Lookup(std::move(mediaId));
    if (!asset.Success()) co_return asset.Typeless();
    co_return co_await AssetFiles::LoadAudio(FileOf(asset.Value(), std::move(end)));
}

bool IsVoice(std::string_view id) {
    const Asset* const asset = Find(id);
    return asset && asset->category == "commentator";
}

const StartupHook begin{Startup::BeforeFirstScene, [] {
                            assets.reset(), former.clear(), loading.reset();
                            overlays::RegisterStickerSource(std::string(kPrefix), &ResolveSticker);
                            SoundClips::RegisterSoundSource(std::string(kPrefix), &ResolveSound, &IsVoice);
                        }};

Task<> Fetch() {
    const auto answer = co_await ReplayLibrary::CallAsync("GetReplayAssets_v1", {});
    if (answer.Success()) {
        assets = Parsed(answer.Value());
        Parse::Client::Store(kLastAnswer, answer.Value());
    }
    const Promise<Response<>> asked = *std::exchange(loading, std::nullopt);
    asked.TrySet(answer.Typeless());
}

}  // namespace

std::string Asset::DisplayName() const {
    return nameKey.empty() ? name : Language::GetTranslation(LanguageKey(nameKey, name));
}

bool IsLoaded() { return assets.has_value(); }
std::span<const Asset> Loaded() { return assets ? std::span<const Asset>(*assets) : std::span<const Asset>(); }

const Asset* Find(std::string_view mediaId) {
    if (!mediaId.starts_with(kPrefix)) return nullptr;
    if (!assets && former.empty()) former = Parsed(Parse::Client::Stored(kLastAnswer).Map());
    const std::vector<Asset>& known = assets ? *assets : former;
    const auto found = std::ranges::find(known, mediaId.substr(kPrefix.size()), &Asset::id);
    return found == known.end() ? nullptr : &*found;
}

Task<Response<>> Catalog() {
    if (assets) co_return Response<>::Successful();
    const bool isFirst = !loading;
    if (isFirst) loading.emplace();
    const Promise<Response<>> asked = *loading;
    if (isFirst) Fetch().Forget();  // may finish at once, so the promise was copied first
    co_return co_await asked;
}

Task<Response<Ref<Texture>>> LoadThumb(Asset asset, Cancel end) {
    return AssetFiles::LoadTexture(AssetFiles::CachedFile(asset.id + "_thumb", asset.thumbUrl, std::move(end)));
}

std::vector<std::string> Credits(const ReplayEdit& edit) {
    std::vector<std::string> credits;
    const auto add = [&](const std::string& media) {
        const Asset* const asset = Find(media);
        if (asset && !asset->credit.empty() && std::ranges::find(credits, asset->credit) == credits.end())
            credits.push_back(asset->credit);
    };
    for (const ReplayOverlay& overlay : edit.overlays) add(overlay.media);
    for (const ReplaySound& sound : edit.sounds) add(sound.sound);
    return credits;
}

}  // namespace game::ReplayAssets
