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
    return CacheKeys::LevelWords(Ownership::Player() + "_" + (level.ownId.empty() ? level.Id() : level.ownId));
}
void PublishWords::Forget(const std::string& key) { FileOf(key).Delete(); }

PublishWords PublishWords::Of(const PublishedLevel& level) {
    PublishWords words{level.Name(), level.Description(), ""};
    try {
        if (const auto text = FileOf(KeyFor(level)).ReadBytes()) {
            const auto kept = FromJson<PublishWords>(AsText(*text));
            if (kept.name != kept.nameBefore) words.name = kept.name;
            if (kept.description != kept.descriptionBefore) words.description = kept.description;
            words.note = kept.note;
        }
    } catch (const std::exception& error) {
        Log::Warning(std::string("[LEVELEDITOR] The words for a level can't be read: ") + error.what());
    }
    words.nameBefore = level.Name(), words.descriptionBefore = level.Description();
    return words;
}

void PublishWords::KeepFor(const PublishedLevel& level) const {
    if (name == nameBefore && description == descriptionBefore && note.empty()) return Forget(KeyFor(level));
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
    t.Field("nameBefore", &PublishWords::nameBefore);
    t.Field("descriptionBefore", &PublishWords::descriptionBefore);
}

}  // namespace game
