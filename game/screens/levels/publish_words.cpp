#include "game/screens/levels/publish_words.h"

#include "engine/assets/hash.h"
#include "engine/core/log.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/data/store/unsaved_work.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game {
static CacheEntry FileOf(std::string key) { return FileCache::Get(CacheTier::Persistent, std::move(key), 0); }

std::string PublishWords::KeyFor(const PublishedLevel& level) {
    return CacheKeys::LevelWords(Ownership::Player() + "_" + (level.ownId.empty() ? level.Id() : level.ownId));
}
std::string PublishWords::KeyForScript(const std::string& id) {
    return CacheKeys::ScriptWords(Ownership::Player() + "_" +
                                  Sha256(AsBytes(id)));  // the id may be from somebody else's file
}
void PublishWords::Forget(const std::string& key) {
    FileOf(key).Delete();
    UnsavedWork::Forget(key);
}

PublishWords PublishWords::Of(const std::string& key, PublishWords own) {
    PublishWords words = own;
    try {
        if (const auto text = FileOf(key).ReadBytes()) {
            auto kept = FromJson<PublishWords>(AsText(*text));
            if (kept.name != kept.nameBefore) words.name = kept.name;
            if (kept.description != kept.descriptionBefore) words.description = kept.description;
            if (kept.tags != kept.tagsBefore) words.tags = kept.tags;
            if (kept.isPrivate != kept.wasPrivate) words.isPrivate = kept.isPrivate;
            words.note = kept.note;
        }
    } catch (const std::exception& error) {
        Log::Warning(std::string("[LEVELEDITOR] Words for the store can't be read: ") + error.what());
    }
    words.nameBefore = own.name, words.descriptionBefore = own.description;
    words.tagsBefore = own.tags, words.wasPrivate = own.isPrivate;
    return words;
}

void PublishWords::KeepAs(const std::string& key) const {
    if (name == nameBefore && description == descriptionBefore && tags == tagsBefore && isPrivate == wasPrivate &&
        note.empty())
        return Forget(key);
    UnsavedWork::Write(key, {"unsaved_words", "What you wrote for publishing"},
                       [key, words = *this] { FileOf(key).WriteBytes(AsBytes(ToJson(words))); });
}

void PublishWords::Describe(Type<PublishWords>& t) {
    t.Name("KRB.OnlineLevelStore.PublishWords").Storable();
    t.Field("name", &PublishWords::name);
    t.Field("description", &PublishWords::description);
    t.Field("note", &PublishWords::note);
    t.Field("tags", &PublishWords::tags);
    t.Field("isPrivate", &PublishWords::isPrivate);
    t.Field("nameBefore", &PublishWords::nameBefore);
    t.Field("descriptionBefore", &PublishWords::descriptionBefore);
    t.Field("tagsBefore", &PublishWords::tagsBefore);
    t.Field("wasPrivate", &PublishWords::wasPrivate);
}

}  // namespace game
