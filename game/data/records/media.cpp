#include "game/data/records/media.h"

#include "engine/types/type.h"

using namespace engine;

namespace game::GameEntities {

void PosterSlotAssignment::Describe(Type<PosterSlotAssignment>& t) {
    t.Name("GameEntities.PosterSlotAssignment").Base<Info>();
    t.Field("userId", &PosterSlotAssignment::userId);
    t.Field("key", &PosterSlotAssignment::key);
    t.Field("eventId", &PosterSlotAssignment::eventId);
    t.Field("url", &PosterSlotAssignment::url);
    t.Field("updatedAt", &PosterSlotAssignment::updatedAt);
    t.Field("isInAccount", &PosterSlotAssignment::isInAccount);
}

void StoredReplay::Describe(Type<StoredReplay>& t) {
    t.Name("GameEntities.StoredReplay").Base<Info>();
    t.Field("userId", &StoredReplay::userId);
    t.Field("replayId", &StoredReplay::replayId);
    t.Field("file", &StoredReplay::file);
    t.Field("levelName", &StoredReplay::levelName);
    t.Field("gameMode", &StoredReplay::gameMode);
    t.Field("modeName", &StoredReplay::modeName);
    t.Field("createdUtc", &StoredReplay::createdUtc);
    t.Field("duration", &StoredReplay::duration);
    t.Field("highlightScore", &StoredReplay::highlightScore);
    t.Field("score", &StoredReplay::score);
    t.Field("bestCombo", &StoredReplay::bestCombo);
    t.Field("highestJump", &StoredReplay::highestJump);
    t.Field("biggestDamage", &StoredReplay::biggestDamage);
    t.Field("placement", &StoredReplay::placement);
    t.Field("racers", &StoredReplay::racers);
    t.Field("finishTime", &StoredReplay::finishTime);
    t.Field("dnf", &StoredReplay::dnf);
    t.Field("exported", &StoredReplay::exported);
    t.Field("shared", &StoredReplay::shared);
    t.Field("truckName", &StoredReplay::truckName);
    t.Field("multiplayer", &StoredReplay::multiplayer);
    t.Field("name", &StoredReplay::name);
    t.Field("saved", &StoredReplay::saved);
    t.Field("cloudId", &StoredReplay::cloudId);
    t.Field("code", &StoredReplay::code);
    t.Field("url", &StoredReplay::url);
    t.Field("editHash", &StoredReplay::editHash);
    t.Field("cloudEditHash", &StoredReplay::cloudEditHash);
    t.Field("cloudPinned", &StoredReplay::cloudPinned);
    t.Field("toldOnlyHere", &StoredReplay::toldOnlyHere);
    t.Field("by", &StoredReplay::by);
    t.Field("cloudName", &StoredReplay::cloudName);
    t.Field("cloudLevel", &StoredReplay::cloudLevel);
    t.Field("cloudFile", &StoredReplay::cloudFile);
    t.Field("compared", &StoredReplay::compared);
    t.Field("states", &StoredReplay::states);
    t.Field("cut", &StoredReplay::cut);
    t.Field("keptLevel", &StoredReplay::keptLevel);
    t.Field("keptPaint", &StoredReplay::keptPaint);
    t.Field("keptPictures", &StoredReplay::keptPictures);
}

void ReplayAIAsset::Describe(Type<ReplayAIAsset>& t) {
    t.Name("GameEntities.ReplayAIAsset").Base<Info>();
    t.Field("userId", &ReplayAIAsset::userId);
    t.Field("eventId", &ReplayAIAsset::eventId);
    t.Field("kind", &ReplayAIAsset::kind);
    t.Field("prompt", &ReplayAIAsset::prompt);
    t.Field("lang", &ReplayAIAsset::lang);
    t.Field("status", &ReplayAIAsset::status);
    t.Field("fileUrl", &ReplayAIAsset::fileUrl);
    t.Field("thumbUrl", &ReplayAIAsset::thumbUrl);
    t.Field("duration", &ReplayAIAsset::duration);
    t.Field("createdUtc", &ReplayAIAsset::createdUtc);
    t.Field("deleted", &ReplayAIAsset::deleted);
    t.Field("deletePending", &ReplayAIAsset::deletePending);
}

}  // namespace game::GameEntities
