#include "game/replay/assets/replay_ai.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/lifecycle.h"
#include "engine/core/time.h"
#include "engine/net/parse/query.h"
#include "engine/net/web.h"
#include "game/data/store/media.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/online/generation/records.h"
#include "game/replay/assets/asset_files.h"
#include "game/replay/library/cloud.h"
#include "game/replay/music/sound_clips.h"
#include "game/replay/overlay/pictures.h"

using namespace engine;

namespace game::ReplayAI {
namespace {

constexpr std::string_view kPrefix = "ai:";
constexpr double kPatience = 300, kHeldCall = 125, kNextLook = 2;
constexpr int kLooks = 10, kInProgress = 504, kRefused = 422;

const char* TargetKey(Kind kind) { return kind == Kind::Sticker ? "replay_sticker" : "replay_sfx"; }
std::string UserId() { return ReplayLibrary::CanShare() ? Ownership::Player() : ""; }

// Waits until the thing has been made. The server answers each call only then, or when its time is up.
Task<Response<>> WaitFor(std::string url, Cancel end) {
    const double until = Time::Real() + kPatience;
    for (int silent = 0; Time::Real() < until;) {
        const WebReply reply = co_await Web::Send({.url = url, .limit = kHeldCall, .foreign = true}, end);
        if (reply.end == WebEnd::Cancelled) co_return Cancelled();
        if (reply.end == WebEnd::Ok) co_return Response<>::Successful();
        if (reply.status == kRefused)
            co_return Error(reply.body.empty() ? "Generation failed." : std::string(AsText(reply.body)));
        if (reply.end == WebEnd::OutOfTime || reply.status == kInProgress) silent = 0;
        else if (reply.status != 0) co_return Error(fmt::format("Generation failed ({}).", reply.status));
        else if (co_await Quiet(RealSeconds(2 << std::min(silent++, 3), end))) co_return Cancelled();
    }
    co_return Error("Generation took too long.");
}

// Asks several times, since a new one may not be listed yet.
Task<Response<Parse::Map>> ResolveUrl(std::string id, int looks, Cancel end) {
    for (int look = 0; look < looks; look++) {
        if (look > 0 && co_await Quiet(RealSeconds(kNextLook, end))) co_return Cancelled();
        const auto answer =
            co_await ReplayLibrary::CallAsync("ReplayAI_Resolve_v1", {{"ids", std::vector<Parse::Data>{id}}});
        if (!answer.Success()) co_return answer;
        if (const Parse::Map& asset = answer.Value()["assets"][id].Map(); !asset.empty()) co_return asset;
    }
    co_return Error("No replay AI asset " + id);
}

// The file is fetched once, since what was made never changes.
AssetFiles::File FileFor(std::string media, Cancel end) {
    if (const auto kept = AssetFiles::KeptFile(media)) co_return *kept;
    const std::string id = media.substr(kPrefix.size());
    const auto own = Find(media);
    std::string url = own ? own->fileUrl : "";
    if (url.empty()) {
        const auto found = co_await ResolveUrl(id, 1, end);
        if (!found.Success()) co_return found.Typeless();
        url = found.Value()["url"].Text();
    }
    co_return co_await AssetFiles::FileOf(std::move(media), "ai_" + id, std::move(url), std::move(end));
}

Task<Response<overlays::StickerFrames>> ResolveSticker(std::string media, Cancel end) {
    const auto picture = co_await AssetFiles::LoadTexture(FileFor(std::move(media), std::move(end)));
    co_return picture.Cast([](const Ref<Texture>& texture) { return overlays::StickerFrames{texture}; });
}

Task<Response<Ref<AudioClip>>> ResolveSound(std::string media, Cancel end) {
    return AssetFiles::LoadAudio(FileFor(std::move(media), std::move(end)));
}

const StartupHook begin{Startup::BeforeFirstScene, [] {
                            overlays::RegisterStickerSource(std::string(kPrefix), &ResolveSticker);
                            SoundClips::RegisterSoundSource(std::string(kPrefix), &ResolveSound,
                                                            [](std::string_view) { return false; });
                        }};

}  // namespace

std::vector<ReplayAIAsset> History(Kind kind) {
    std::vector<ReplayAIAsset> all = Database::LoadReplayAIAssets(UserId());
    std::erase_if(all, [kind](const ReplayAIAsset& asset) {
        return asset.kind != TargetKey(kind) || asset.deleted || asset.status != "complete";
    });
    std::ranges::sort(all, std::greater(), &ReplayAIAsset::createdUtc);
    return all;
}

std::optional<ReplayAIAsset> Find(std::string_view mediaId) {
    if (!mediaId.starts_with(kPrefix)) return {};
    for (ReplayAIAsset& asset : Database::LoadReplayAIAssets(UserId()))
        if (asset.eventId == mediaId.substr(kPrefix.size())) return std::move(asset);
    return {};
}

Task<Response<>> SyncHistory(Cancel end) {
    constexpr int kMostRows = 200;
    const std::string user = UserId();
    if (user.empty()) co_return InvalidOperation("Signed out");
    try {
        const auto rows = co_await Parse::Query()
                              .Equal("user", ParseAccountAPI::User())
                              .In("targetKey", {TargetKey(Kind::Sticker), TargetKey(Kind::Sound)})
                              .Equal("status", "complete")
                              .Newest("createdAt")
                              .Limit(kMostRows)
                              .Find<AIGenericEvent>(end);
        const std::vector<ReplayAIAsset> known = Database::LoadReplayAIAssets(user);
        for (const auto& row : rows) {
            const std::string kind = (*row)["targetKey"].Text();
            const auto file = (*row)[kind == TargetKey(Kind::Sticker) ? "resultSticker" : "resultAudio"].To<Parse::File>();
            if (!file || file->url.empty()) continue;
            const auto found = std::ranges::find(known, row->Id(), &ReplayAIAsset::eventId);
            ReplayAIAsset asset = found == known.end() ? ReplayAIAsset() : *found;
            asset.userId = user, asset.eventId = row->Id(), asset.kind = kind, asset.status = "complete";
            asset.prompt = (*row)["userPrompt"].Text(), asset.fileUrl = file->url;
            asset.duration = float((*row)["durationSeconds"].Number());
            if (asset.createdUtc.empty()) asset.createdUtc = row->Created().value_or(DateTime::Now()).Text();
            Database::StoreReplayAIAsset(asset);
        }
        co_return Response<>::Successful();
    } catch (const std::exception&) {
        co_return std::current_exception();
    }
}

Task<Response<ReplayAIAsset>> Generate(Kind kind, std::string prompt, Cancel end) {
    const std::string user = UserId();
    if (user.empty()) co_return InvalidOperation("Signed out");
    const std::string lang(Language::ISOCode());
    const auto started =
        co_await ReplayLibrary::CallAsync("ReplayAI_Generate_v1", {{"kind", kind == Kind::Sticker ? "sticker" : "sfx"},
                                                                   {"prompt", prompt},
                                                                   {"lang", lang},
                                                                   {"requestId", RandomId()}});
    if (!started.Success()) co_return started.Typeless();
    const std::string id = started.Value()["eventId"].Text(), waitUrl = started.Value()["waitUrl"].Text();
    if (id.empty() || waitUrl.empty()) co_return Error("Generation did not start.");

    ReplayAIAsset asset;
    asset.userId = user, asset.eventId = id, asset.kind = TargetKey(kind), asset.prompt = prompt, asset.lang = lang;
    asset.status = "generating", asset.createdUtc = DateTime::Now().Text();
    Database::StoreReplayAIAsset(asset);
    const Response<> made = co_await WaitFor(waitUrl, end);
    if (!made.Success()) co_return made;
    const auto found = co_await ResolveUrl(id, kLooks, end);
    if (!found.Success()) co_return found.Typeless();
    asset.status = "complete", asset.fileUrl = found.Value()["url"].Text(),
    asset.thumbUrl = found.Value()["thumbUrl"].Text();
    asset.duration = float(found.Value()["duration"].Number());
    Database::StoreReplayAIAsset(asset);
    co_return asset;
}

Task<Response<Ref<Texture>>> LoadThumb(ReplayAIAsset asset, Cancel end) {
    return AssetFiles::LoadTexture(AssetFiles::CachedFile("ai_" + asset.eventId, asset.fileUrl, std::move(end)));
}

}  // namespace game::ReplayAI
