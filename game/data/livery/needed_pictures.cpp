#include "game/data/livery/needed_pictures.h"

#include <map>
#include <set>

#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/worn_pictures.h"
#include "game/data/records/database_assets.h"
#include "game/data/records/media.h"
#include "game/data/store/careers.h"
#include "game/data/store/database.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/needed_files.h"
#include "game/online/backend/ownership.h"

namespace game::Database {

// How things are named that need pictures.
static constexpr const char *kTruck = "truck ", *kPosters = "posters of ", *kCopy = "copy ";

static std::string ThingOf(int truck) { return kTruck + std::to_string(truck); }

void NoteNeedsOfTruck(int truck) {
    if (!ObjectDb()) return;
    const auto livery = FindLivery(truck);
    std::set<std::string> worn = FilesWorn(truck, livery ? livery->eventObjectId : "");
    if (worn.empty()) return NeededFiles::Forget(ThingOf(truck));
    const std::string owner = livery ? livery->owner : Careers::Owner();
    NeededFiles::Note(ThingOf(truck), {.owner = owner.empty() ? Ownership::kMachine : owner, .keys = std::move(worn)});
}

void NoteNeedsOfTrucks() {
    if (!ObjectDb()) return;
    std::set<std::string> there;
    const auto note = [&](int truck) {
        NoteNeedsOfTruck(truck);
        there.insert(ThingOf(truck));
    };
    for (const LiveryUnlocked& livery : ObjectDb()->All<LiveryUnlocked>()) note(livery.truck);
    for (const TruckAsset* truck : DatabaseAssets::AllTrucks)
        if (!truck->isLivery) note(truck->oid);
    NeededFiles::ForgetOthers(kTruck, there);
}

void NoteNeedsOfPosters() {
    if (!ObjectDb()) return;
    std::map<std::string, NeededFiles::Needs> players;
    for (const PosterSlotAssignment& poster : ObjectDb()->All<PosterSlotAssignment>())
        if (!poster.eventId.empty()) players[poster.userId].keys.insert(CacheKeys::AiKtx2(poster.eventId));
    std::set<std::string> there;
    for (auto& [player, needs] : players) {
        needs.owner = player;
        NeededFiles::Note(kPosters + player, std::move(needs));
        there.insert(kPosters + player);
    }
    NeededFiles::ForgetOthers(kPosters, there);
}

static std::string ThingOfCopy(const std::string& filename) { return kCopy + Careers::Owner() + " " + filename; }

// Painted trucks stay when another career comes, as they are. So a copy only needs what the trucks of the catalogue wear.
void NoteNeedsOfCopy(const std::string& filename) {
    const std::string thing = ThingOfCopy(filename);
    NeededFiles::Needs needs{.owner = Careers::Owner()};
    for (const TruckAsset* truck : DatabaseAssets::AllTrucks)
        if (!truck->isLivery) needs.keys.merge(FilesWorn(truck->oid, ""));
    if (needs.keys.empty()) NeededFiles::Forget(thing);
    else NeededFiles::Note(thing, std::move(needs));
}
void ForgetNeedsOfCopy(const std::string& filename) { NeededFiles::Forget(ThingOfCopy(filename)); }

}  // namespace game::Database
