#include "game/replay/overlay/pictures.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/core/threads.h"
#include "game/online/backend/files.h"
#include "game/replay/library/frame_sheet.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/overlay/vocabulary.h"

using namespace engine;

namespace game::overlays {
namespace {

constexpr double kLogoTimeout = 15;
constexpr int kMostFrames = 30, kLargestFrame = 256;
const std::string kLeagueLogo = "league";  // an id that no other picture can have

std::map<std::string, StickerResolver>& StickerSources() {
    static std::map<std::string, StickerResolver> sources;
    return sources;
}

const StickerResolver* SourceFor(std::string_view media) {
    for (const auto& [prefix, resolver] : StickerSources())
        if (media.starts_with(prefix)) return &resolver;
    return nullptr;
}

// The cache finds files by their names, so each address gets a name of its own.
Task<Response<StickerFrames>> LoadLogoAsync(std::string url, Cancel end) {
    const CancelSource limit({end}, kLogoTimeout);
    const auto read = co_await ParseUtil::ReadTexture2D(Parse::File("league_logo_" + Sha256(AsBytes(url)), url),
                                                        limit.Token(), CloudFuncOptions::UseLocalCache);
    co_return StickerFrames{read.Value()};
}

Task<Response<StickerFrames>> LoadAnimationAsync(Path path) {
    const auto sheet = co_await Workers::Run(
        [path] { return FrameSheet::Pack(ReadGif(Files::Read(path).value_or(Bytes())), kMostFrames, kLargestFrame); });
    Texture& texture = Texture::Create("ReplayOverlayImage", std::span(&sheet.image, 1));
    co_return StickerFrames{&texture, sheet.frames, sheet.cols, sheet.rows, sheet.fps, 1};
}

Task<Response<StickerFrames>> LoadMediaAsync(Path path) {
    if (path.extension() == ".gif") co_return co_await LoadAnimationAsync(path);
    const std::optional<Bytes> file = co_await Workers::Run([path] { return Files::Read(path); });
    Texture& texture = Texture::Create("ReplayOverlayImage", 1, 1);
    if (file && texture.Load(*file)) co_return StickerFrames{&texture};
    Destroy(&texture);
    co_return Response<StickerFrames>::Failure();
}

}  // namespace

void RegisterStickerSource(std::string prefix, StickerResolver resolver) {
    StickerSources()[std::move(prefix)] = std::move(resolver);
}
bool IsSticker(std::string_view media) { return SourceFor(media); }

Texture* BuiltInLogo(std::string_view id) {
    return Assets::Load<Texture>(id == BuiltInLogos[0] ? "UI/ReplayOverlayLogo" : "UI/ReplayLogos/" + std::string(id));
}

// The address may come from a stranger, and must not name a file of this machine. Where on the web it may lead is checked
// below.
Pictures::Pictures(bool guest, const std::string& leagueLogoUrl) : guest_(guest) {
    if (leagueLogoUrl.starts_with("http"))
        Request(kLeagueLogo, [leagueLogoUrl, end = end_.Token()] { return LoadLogoAsync(leagueLogoUrl, end); });
}

Pictures::~Pictures() { end_.Request(); }

Pictures::Store::~Store() {
    for (const auto& [id, sheet] : sheets) Destroy(sheet.texture.Get());
}

Texture* Pictures::LogoFor(const std::string& logo) {
    if (IsOneOf(BuiltInLogos, logo)) return BuiltInLogo(logo);
    if (logo == "none") return nullptr;
    const bool isOwn = IsMediaLogo(logo) && !guest_;
    if (const StickerFrames* sheet = isOwn ? Media(logo) : Loaded(kLeagueLogo)) return sheet->texture.Get();
    return isOwn || logo == kLeagueLogo ? nullptr : BuiltInLogo(BuiltInLogos[0]);
}

const StickerFrames* Pictures::Media(const std::string& id) {
    if (!store_->sheets.contains(id)) {
        if (const StickerResolver* source = SourceFor(id))
            Request(id, [resolve = *source, id, end = end_.Token()] { return resolve(id, end); });
        else if (const auto path = guest_ ? std::nullopt : ImportedMedia::MediaPath(id))
            Request(id, [file = *path] { return LoadMediaAsync(file); });
        else store_->sheets[id] = {};
    }
    return Loaded(id);
}

const StickerFrames* Pictures::Loaded(const std::string& id) const {
    const auto found = store_->sheets.find(id);
    return found != store_->sheets.end() && found->second.texture ? &found->second : nullptr;
}

int Pictures::MissingStickers() const {
    return int(std::ranges::count_if(store_->sheets,
                                     [](const auto& entry) { return IsSticker(entry.first) && !entry.second.texture; }));
}

void Pictures::KeepOnly(const std::set<std::string>& ids) {
    std::erase_if(store_->sheets, [&](const auto& entry) {
        const bool unused = entry.second.texture && entry.first != kLeagueLogo && !ids.contains(entry.first);
        if (unused) Destroy(entry.second.texture.Get());
        return unused;
    });
}

void Pictures::Request(const std::string& id, Load load) {
    store_->sheets[id] = {}, store_->loading++;
    Receive(store_, id, std::move(load)).Forget();
}

Task<> Pictures::Receive(std::shared_ptr<Store> store, std::string id, Load load) {
    StickerFrames sheet;
    try {
        sheet = (co_await load()).Value();
    } catch (const std::exception&) {  // like any other failure: the overlay shows nothing
    }
    if (sheet.texture) sheet.texture->SetWrapping(Wrap::Clamp);
    for (int* count : {&sheet.frames, &sheet.cols, &sheet.rows}) *count = std::max(*count, 1);
    store->sheets[id] = sheet;
    store->loading--, store->version++;
}

}  // namespace game::overlays
