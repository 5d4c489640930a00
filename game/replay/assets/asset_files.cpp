#include "game/replay/assets/asset_files.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/net/web.h"
#include "game/framework/util/budgets.h"
#include "game/replay/library/imported_media.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/music/sound_clips.h"

using namespace engine;

namespace game::AssetFiles {
namespace {

constexpr uintmax_t kBudget = 50 << 20;
constexpr double kSeconds = 30;

// Deletes the oldest files until the rest fits. The file that was just fetched stays, however large it is.
void Trim(const Path& fresh) {
    struct Kept {
        std::filesystem::file_time_type used;
        uintmax_t size;
        Path path;
    };
    std::vector<Kept> files;
    uintmax_t total = 0;
    for (const auto& entry : std::filesystem::directory_iterator(CacheDir())) {
        total += entry.file_size();
        if (entry.path() != fresh) files.push_back({entry.last_write_time(), entry.file_size(), entry.path()});
    }
    std::ranges::sort(files, {}, &Kept::used);
    for (const Kept& file : files) {
        if (total <= kBudget) break;
        std::error_code ignored;
        std::filesystem::remove(file.path, ignored);
        total -= file.size;
    }
}

// The address is a part of the file's name, so another address means another file.
std::optional<Path> PlaceOf(const std::string& name, std::string_view url) {
    const std::string_view path = url.substr(0, url.find_first_of("?#"));
    const std::string ending = Path(path.substr(path.rfind('/') + 1)).extension();
    return Files::Inside(CacheDir(), name + "_" + Sha256(AsBytes(url)).substr(0, 8) + ending);
}

std::string KeptName(std::string_view media) { return std::string(media) + ".kept"; }

// Keeps a cached file under another name, or as a copy on another disk. If the disk is full, the film is made without the
// copy.
void Keep(const Path& file, const Path& kept) try {
    std::error_code failure;
    if (std::filesystem::equivalent(file, kept, failure)) return;
    std::filesystem::create_directories(kept.parent_path());
    std::filesystem::remove(kept);
    std::filesystem::create_hard_link(file, kept, failure);
    if (failure) Files::Replace(kept, Files::Read(file).value());
} catch (const std::exception& e) {
    Log::Warning("[Replay] " + kept.filename().string() + " could not be kept: " + e.what());
}

}  // namespace

Path CacheDir() { return Application::Info().cache / "ReplayAssets"; }

File CachedFile(std::string name, std::string url, Cancel end) {
    if (url.empty()) co_return ArgumentError("No url for " + name);
    const std::optional<Path> place = ReplayLibrary::IsSafeId(name) ? PlaceOf(name, url) : std::nullopt;
    if (!place) co_return ArgumentError("This is no name for a file: " + name);
    const Path path = *place;
    std::error_code missing;
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now(), missing);
    if (!missing) co_return path;
    const WebReply reply = co_await Web::Send({.url = url, .limit = kSeconds, .foreign = true}, end);
    if (reply.end == WebEnd::Cancelled) co_return Cancelled();
    if (reply.end != WebEnd::Ok)
        co_return Error(fmt::format("Replay asset download failed ({}): {}", reply.status, reply.error));
    try {
        Files::Replace(path, reply.body);
        Trim(path);
        co_return path;
    } catch (const std::exception&) {
        co_return std::current_exception();
    }
}

std::optional<Path> KeptFile(std::string_view media) {
    const std::string name = KeptName(media);  // an edit may come from a stranger
    if (!Files::IsPlainName(name)) return {};
    const Path path = Files::In(ImportedMedia::MediaFolder(), name);
    std::error_code ignored;
    return std::filesystem::is_regular_file(path, ignored) ? std::optional(path) : std::nullopt;
}

File FileOf(std::string media, std::string name, std::string url, Cancel end) {
    const auto cached = co_await CachedFile(std::move(name), std::move(url), std::move(end));
    if (cached.Success() && Files::IsPlainName(KeptName(media)))
        Keep(cached.Value(), Files::In(ImportedMedia::MediaFolder(), KeptName(media)));
    const auto kept = cached.Success() ? std::nullopt : KeptFile(media);
    co_return kept ? Response<Path>(*kept) : cached;
}

Task<Response<Ref<Texture>>> LoadTexture(File file) {
    const auto path = co_await std::move(file);
    if (!path.Success()) co_return path.Typeless();
    const auto image = co_await Workers::Run(
        [place = path.Value()] { return ReadImage(Files::Read(place).value_or(Bytes()), Budgets::kPicture); });
    if (!image) co_return Error("Not an image: " + path.Value().string());
    Texture& texture = Texture::Create("ReplayAsset", std::span(&*image, 1));
    texture.SetWrapping(Wrap::Clamp);
    co_return Ref<Texture>(&texture);
}

Task<Response<Ref<AudioClip>>> LoadAudio(File file) {
    const auto path = co_await std::move(file);
    if (!path.Success()) co_return path.Typeless();
    co_return co_await SoundClips::LoadFileAsync(path.Value());
}

}  // namespace game::AssetFiles
