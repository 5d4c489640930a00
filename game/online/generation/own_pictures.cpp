#include "game/online/generation/own_pictures.h"

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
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

// What was asked for in this round, or shortly before. The server may have lost it
std::set<std::string> asked;
double nextRound = 0;
const StartupHook begin{Startup::Earliest, [] { asked.clear(), nextRound = 0; }};

bool IsLacking(const std::string& key) { return !FileCache::Get(CacheTier::Persistent, key).Exists(); }
// What their trucks wear comes first. Empty: there is nothing more to ask for
std::string NextLacking() {
    for (const bool isWorn : {true, false})
        for (const auto& [thing, needs] : NeededFiles::All()) {
            if (needs.owner != Ownership::Player() || thing.starts_with(NeededFiles::kTruck) != isWorn) continue;
            for (const std::string& key : needs.keys)
                if (!asked.contains(key) && IsLacking(key)) return key;
        }
    return {};
}

// False: there is no more room for what comes by itself.
Task<bool> FetchOne(std::string key, const Kind* kind, std::string id) {
    if (!FileCache::MayTakePicture()) co_return false;
    const std::string url = co_await kind->find(std::move(id));
    if (url.empty()) co_return true;
    const Response<Bytes> file = co_await Downloads::Get(url, {});
    const bool isWhole = file.Success() && (!key.ends_with(".ktx2") || Ktx2Texture::IsLikelyKtx2(file.Value()));
    // Somebody may have looked at it meanwhile
    if (!isWhole || !NeededFiles::Has(key) || !IsLacking(key)) co_return true;
    if (!FileCache::MayTakePicture(file.Value().size())) co_return false;
    co_await Downloads::Keep(FileCache::Get(CacheTier::Persistent, key), file.Value());
    co_return true;
}

Task<> FetchAll() {
    // Seconds. The server answers each player so often only, and the game has questions, too
    constexpr double kPause = 0.3, kRound = 60;
    static bool isRunning = false;
    if (std::exchange(isRunning, true)) co_return;
    const std::shared_ptr<void> running(nullptr, [](void*) { isRunning = false; });
    if (Time::Real() >= nextRound) asked.clear(), nextRound = Time::Real() + kRound;
    for (std::string key = NextLacking(); !key.empty(); key = NextLacking()) {
        asked.insert(key);
        for (const Kind& kind : kKinds) {
            const std::optional<std::string> id = IdIn(key, kind);
            if (!id) continue;
            if (!Ownership::IsSignedIn()) co_return;
            if (!co_await FetchOne(key, &kind, *id))
                co_return Log::Warning("[OwnPictures] The account has more pictures than come by themselves");
            co_await RealSeconds(kPause);
        }
    }
}

}  // namespace

void Fetch() { FetchAll().Forget(); }

}  // namespace game::OwnPictures
