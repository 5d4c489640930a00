#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/event.h"
#include "game/data/records/truck_asset.h"
#include "game/data/records/unlocks.h"

// The trucks that the player had painted. Each has a record, which says what it was made from, and while the game runs an
// entry in the catalogue, so that the rest of the game treats it like any other truck.
//
// A painted truck belongs to the player who had it painted, and moves with their career. These functions know only the
// trucks of the player whose career is open. Those of others stay in the store until their player comes back.
namespace game::Database {

inline constexpr std::size_t kMostInAccount = 200;  // servers keep no more for one player

std::string LiveryAccount();                   // the account that these trucks belong to; empty: they belong to the machine
void ShowLiveriesOf(const std::string& user);  // empty: nobody is signed in

std::vector<LiveryUnlocked> LiveriesUnlocked();
std::optional<LiveryUnlocked> GetLiveryUnlockedRecord(int truckOID);
std::optional<LiveryUnlocked> FindLivery(int truckOID);  // also finds another player's truck
// The truck as it is now. Ask this when a server has answered: if another career has been opened meanwhile, it may know another
// truck by that number, and then this gives nothing.
std::optional<LiveryUnlocked> StillThere(const LiveryUnlocked& sent);
bool IsLiveryOwnedByEventId(std::string_view eventObjectId);

void LoadLiveryTrucks();  // puts them into the catalogue, whenever a store is opened
// Makes a new truck, and returns its OID. Without `upload`, the server hears of it with its first change.
int SetUnlockedLivery(const TruckAsset& fromTemplate, std::string userLiveryTruckId = {}, bool upload = true);
// gives a record that was made elsewhere a free number, stores it, and adds its truck
void AddLiveryTruck(LiveryUnlocked& record);
bool IsOnlyLookedAt(int truckOID);                       // the player hasn't changed it yet, and the server doesn't know it
void DeleteLiveryUnlockedRecord(const LiveryUnlocked&);  // also deletes everything that was stored for the truck

inline constinit engine::Event<> OnLiveryCollectionChanged;  // a truck was added, removed or renamed

// ---- What the record of a painted truck says. Other trucks get empty texts

std::string GetLiveryEventObjectId(int truckOID);
std::string GetLiveryKtx2Url(int truckOID);
std::string GetLiveryUserLiveryTruckId(int truckOID);
std::string GetLiveryModerationStatus(int truckOID);
std::string GetLiveryIconCapturedHash(int truckOID);
engine::DateTime GetLiveryModified(int truckOID);
std::optional<std::string> GetTruckNameOverride(int truckOID);  // nothing: the truck has the name of its template

// These do nothing for trucks that aren't painted, or if the value is what it was.
void SetLiveryKtx2Url(int truckOID, std::string_view);
void SetLiveryIconCaptured(int truckOID, std::string_view hash);
void SetLiveryIconConfirmed(int truckOID, std::string_view hash);
void SetLiveryEventObjectId(int truckOID, const std::string& eventObjectId, bool upload);
void SaveTruckNameOverride(int truckOID, const std::string& displayName, bool upload);

// An icon that this machine has made, and that the server hasn't confirmed yet.
struct LiveryIconWork {
    int truckOID;
    std::string eventObjectId, capturedHash;
};
std::vector<LiveryIconWork> GetLiveriesNeedingIconUpload();

// ---- Templates

TruckAsset* LiveryTemplateByBody(std::string_view body);       // the case of letters does not matter; nullptr: none
TruckAsset* LiveryTemplateByEventName(std::string_view name);  // finds a template by its body or by its name
int LeaderboardTruckOID(int truckOID);                         // painted trucks count as their template
int LeaderboardTemplateOID(int truckOID, std::string_view liveryBodyName);

}  // namespace game::Database
