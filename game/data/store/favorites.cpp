#include "game/data/store/favorites.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <charconv>
#include <map>
#include <ranges>
#include <set>

#include "engine/core/log.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/records/database_assets.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/data/store/settings.h"
#include "game/data/store/trucks.h"
#include "game/framework/util/trim.h"

using namespace engine;

namespace game {
namespace {

constexpr auto kSetting = Database::SystemPropertyEnum::TruckFavorites;
constexpr std::string_view kFavoritesFormatVersion = "v2:";

// Stored as "v2:t:12,t:7,l:abcd".
struct TruckFavoritesData {
    std::set<int> baseTruckOIDs;
    std::set<std::string> liveryObjectIds;  // of painted trucks: their rows on the server, as their OIDs differ by machine

    explicit TruckFavoritesData(std::string_view text) {
        if (!text.starts_with(kFavoritesFormatVersion)) return;
        for (const auto piece : text.substr(kFavoritesFormatVersion.size()) | std::views::split(','))
            Read(Trim(std::string_view(piece)));
    }

    void Read(std::string_view entry) {
        if (entry.size() < 3) return;
        const std::string_view id = entry.substr(2);
        if (entry.starts_with("l:")) liveryObjectIds.emplace(id);
        int oid = 0;
        const auto [end, error] = std::from_chars(id.begin(), id.end(), oid);
        if (entry.starts_with("t:") && error == std::errc() && end == id.end()) baseTruckOIDs.insert(oid);
    }

    std::string Text() const {
        std::vector<std::string> entries;
        for (const int oid : baseTruckOIDs) entries.push_back(fmt::format("t:{}", oid));
        for (const std::string& id : liveryObjectIds) entries.push_back("l:" + id);
        return fmt::format("{}{}", kFavoritesFormatVersion, fmt::join(entries, ","));
    }

    void Mark(const TruckAsset& truck, bool isFavorite) {
        const auto mark = [isFavorite](auto& all, const auto& one) {
            if (isFavorite) all.insert(one);
            else all.erase(one);
        };
        if (!truck.isLivery) return mark(baseTruckOIDs, truck.oid);
        if (const std::string row = Database::GetLiveryUserLiveryTruckId(truck.oid); !row.empty())
            mark(liveryObjectIds, row);
    }

    bool IsTruckFavorited(const TruckAsset& truck) const {
        if (!truck.isLivery) return baseTruckOIDs.contains(truck.oid);
        return liveryObjectIds.contains(Database::GetLiveryUserLiveryTruckId(truck.oid));
    }
};

void SaveFavoritesData(const TruckFavoritesData& favorites) {
    try {
        Database::SetSystemProperty(kSetting, favorites.Text());
        Database::Save();
    } catch (const std::exception& error) {
        Log::Error(std::string("[TRUCKCOLLECTION] Failed to save favorites: ") + error.what());
    }
}

std::map<int, bool> changes;  // by OID: what the store does not have yet

// Nothing: the store is closed, or cannot be read. The changes wait until it can.
std::optional<TruckFavoritesData> LoadFavoritesData() {
    std::optional<TruckFavoritesData> favorites;
    try {
        if (const auto setting = Database::GetSystemProperty(kSetting)) favorites.emplace(setting->valString);
    } catch (const std::exception& error) {
        Log::Error(std::string("[TRUCKCOLLECTION] Failed to load favorites: ") + error.what());
    }
    if (!favorites || changes.empty()) return favorites;
    for (const auto& [oid, isFavorite] : std::exchange(changes, {}))
        if (const TruckAsset* const truck = Database::Truck(oid)) favorites->Mark(*truck, isFavorite);
    SaveFavoritesData(*favorites);
    return favorites;
}

}  // namespace

void Database::ApplyFavoriteToTruck(TruckAsset& truck) {
    if (const auto favorites = LoadFavoritesData()) truck.isFavorite = favorites->IsTruckFavorited(truck);
}

void Database::ApplyFavoritesToTrucks() {
    if (const auto favorites = LoadFavoritesData())
        for (TruckAsset* truck : DatabaseAssets::AllTrucks) truck->isFavorite = favorites->IsTruckFavorited(*truck);
}

void Database::SetTruckFavorite(int truckOID, bool isFavorite) {
    TruckAsset* const truck = Database::Truck(truckOID);
    if (!truck) return;
    truck->isFavorite = isFavorite;
    if (truck->isLivery && Database::GetLiveryUserLiveryTruckId(truckOID).empty())
        return Log::Warning(fmt::format(
            "[TRUCKCOLLECTION] Livery truck {0} has no userLiveryTruckId yet; favorite not persisted.", truckOID));

    changes[truckOID] = isFavorite;
    LoadFavoritesData();
}

}  // namespace game
