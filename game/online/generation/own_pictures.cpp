#include "game/online/generation/own_pictures.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "engine/core/lifecycle.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "engine/net/parse/codes.h"
#include "engine/net/parse/query.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/needed_files.h"
#include "game/framework/rendering/ktx2_texture.h"
#include "game/online/backend/failures.h"
#include "game/online/backend/ownership.h"
#include "game/online/generation/downloads.h"
#include "game/online/generation/records.h"
#include "game/online/generation/texture_client.h"

using namespace engine;

namespace game::OwnPictures {
namespace {

// Where the server has the picture with this id. Empty: nowhere
Task<std::string> PaintAt(std::string id) { return Downloads::Ensure("AI_EnsureLiveryGpu", std::move(id), "ktx2", {}); }
Task<std::string> PictureAt(std::string id) { return Downloads::Ensure("AI_EnsureGenericGpu", std::move(id), "ktx2", {}); }
// A failure is no error in the log: nobody waits for it, and the server may be off for days.
template <class T> Task<Response<std::shared_ptr<T>>> Find(std::string id) {
    try {
        co_return co_await Parse::Query::Get<T>(std::move(id));
    } catch (const std::exception&) {
        co_return std::current_exception();
    }
}
Task<std::string> IconAt(std::string id) {
    const auto event = co_await Find<ZOZizizaEvent>(std::move(id));
    co_return event.Success() ? event.Value()->iconFile().url : "";
}
Task<std::string> TextureAt(std::string id) {
    auto event = co_await Find<AITextureEvent>(id);
    const BackendFault* const fault = ParseUtil::FindParseException(event.Exception());
    if (fault && fault->Code() == Parse::Code::ObjectNotFound)
        event = co_await AITextureClient::GetEvent(std::move(id));  // the player may have brought it under this id
    co_return event.Success() ? event.Value()->resultFile().url : "";
}

constexpr struct Kind {
    std::string (*keyOf)(std::string_view id);
    Task<std::string> (*find)(std::string id);
} kKinds[] = {{&CacheKeys::LiverySkinKtx2, &PaintAt},
              {&CacheKeys::LiveryThumb, &IconAt},
              {&CacheKeys::AiKtx2, &PictureAt},
              {&CacheKeys::AiFlagKtx2, &PictureAt},
              {&CacheKeys::AiTex, &TextureAt}};

// The id in a key of this kind
std::optional<std::string> IdIn(const std::string& key, const Kind& kind) {
    const std::string bare = kind.keyOf("");
    const std::size_t begin = bare.find('_') + 1;
    if (!key.starts_with(bare.substr(0, begin)) || !key.ends_with(bare.substr(begin))) return std::nullopt;
    return key.substr(begin, key.size() - bare.size());
}

bool IsLacking(const std::string& key) { return !FileCache::Get(CacheTier::Persistent, key).Exists(); }

std::map<std::string, double> tried;  // when each was asked for: what the server has lost is asked for again only later
const StartupHook begin{Startup::Earliest, [] { tried.clear(); }};

std::set<std::string> Lacking() {
    constexpr double kAgain = 60;  // seconds
    std::set<std::string> lacking;
    for (const auto& [thing, needs] : NeededFiles::All())
        if (needs.owner == Ownership::Player())
            std::ranges::copy_if(needs.keys, std::inserter(lacking, lacking.end()), &IsLacking);
    std::erase_if(lacking, [](const std::string& key) {
        const auto last = tried.find(key);
        return last != tried.end() && Time::Real() < last->second + kAgain;
    });
    return lacking;
}

Task<> FetchOne(std::string key) {
    for (const Kind& kind : kKinds) {
        const auto id = IdIn(key, kind);
        if (!id) continue;
        const std::string url = co_await kind.find(*id);
        if (url.empty()) co_return;
        const Response<Bytes> file = co_await Downloads::Get(url, {});
        const bool isWhole = file.Success() && (!key.ends_with(".ktx2") || Ktx2Texture::IsLikelyKtx2(file.Value()));
        // Somebody may have looked at it meanwhile
        if (isWhole && NeededFiles::Has(key) && IsLacking(key))
            co_await Downloads::Keep(FileCache::Get(CacheTier::Persistent, key), file.Value());
    }
}

Task<> FetchAll() {
    constexpr double kPause = 0.3;  // seconds. The server answers each player so often only, and the game has questions, too
    static bool isRunning = false;
    if (std::exchange(isRunning, true)) co_return;
    const std::shared_ptr<void> running(nullptr, [](void*) { isRunning = false; });
    // Again, since more may be needed by then
    for (std::set<std::string> lacking = Lacking(); !lacking.empty(); lacking = Lacking())
        for (const std::string& key : lacking) {
            if (!Ownership::IsSignedIn()) co_return;
            tried[key] = Time::Real();
            co_await FetchOne(key);
            co_await RealSeconds(kPause);
        }
}

}  // namespace

void Fetch() { FetchAll().Forget(); }

}  // namespace game::OwnPictures
