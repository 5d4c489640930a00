#include "game/screens/levels/publish_words.h"

#include "engine/core/log.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game {
static CacheEntry FileOf(std::string key) { return FileCache::Get(CacheTier::Persistent, std::move(key), 0); }

std::string PublishWords::KeyFor(const PublishedLevel& level) {
    return CacheKeys::LevelWords(Ownership::Player() + "_" + (level.Id().empty() ? level.ownId : level.Id()));
}
void PublishWords::Forget(const std::string& key) { FileOf(key).Delete(); }

PublishWords PublishWords::Of(const PublishedLevel& level) {
    PublishWords words{level.Name(), level.Description(), ""};
    try {
        if (const auto text = FileOf(KeyFor(level)).ReadBytes()) words = FromJson<PublishWords>(AsText(*text));
    } catch (const std::exception& error) {
        Log::Warning(std::string("[LEVELEDITOR] The words for a level can't be read: ") + error.what());
    }
    return words;
}

void PublishWords::KeepFor(const PublishedLevel& level) const {
    if (name == level.Name() && description == level.Description() && note.empty()) return Forget(KeyFor(level));
    try {
        FileOf(KeyFor(level)).WriteBytes(AsBytes(ToJson(*this)));
    } catch (const std::exception& error) {
        Log::Warning(std::string("[LEVELEDITOR] The words for a level can't be kept: ") + error.what());
    }
}

void PublishWords::Describe(Type<PublishWords>& t) {
    t.Name("KRB.OnlineLevelStore.PublishWords").Storable();
    t.Field("name", &PublishWords::name);
    t.Field("description", &PublishWords::description);
    t.Field("note", &PublishWords::note);
}

}  // namespace game
