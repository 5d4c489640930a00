#include "game/replay/assets/asset_files.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/core/threads.h"
#include "engine/net/web.h"
#include "game/framework/util/budgets.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/music/sound_clips.h"

using namespace engine;

namespace game::AssetFiles {
namespace {

constexpr uintmax_t kBudget = 50 << 20;
constexpr double kSeconds = 30;

// The file that was just fetched stays, however large it is.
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

// Another address is another file, also under the same name.
Path PlaceOf(const std::string& name, std::string_view url) {
    const std::string_view path = url.substr(0, url.find_first_of("?#"));
    const std::string ending = Path(path.substr(path.rfind('/') + 1)).extension();
    return CacheDir() / (name + "_" + Sha256(AsBytes(url)).substr(0, 8) + ending);
}

}  // namespace

Path CacheDir() { return Application::Info().cache / "ReplayAssets"; }

Task<Response<Path>> CachedFile(std::string name, std::string url, Cancel end) {
    if (url.empty()) co_return ArgumentError("No url for " + name);
    if (!ReplayLibrary::IsSafeId(name)) co_return ArgumentError("This is no name for a file: " + name);
    const Path path = PlaceOf(name, url);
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

Task<Response<Ref<Texture>>> LoadTexture(std::string name, std::string url, Cancel end) {
    const auto path = co_await CachedFile(name, std::move(url), end);
    if (!path.Success()) co_return path.Typeless();
    const auto image = co_await Workers::Run(
        [file = path.Value()] { return ReadImage(Files::Read(file).value_or(Bytes()), Budgets::kPicture); });
    if (!image) co_return Error("Not an image: " + path.Value().string());
    Texture& texture = Texture::Create("ReplayAsset", std::span(&*image, 1));
    texture.SetWrapping(Wrap::Clamp);
    co_return Ref<Texture>(&texture);
}

Task<Response<Ref<AudioClip>>> LoadAudio(std::string name, std::string url, Cancel end) {
    const auto path = co_await CachedFile(std::move(name), std::move(url), std::move(end));
    if (!path.Success()) co_return path.Typeless();
    co_return co_await SoundClips::LoadFileAsync(path.Value());
}

}  // namespace game::AssetFiles
