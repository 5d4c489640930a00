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
// They belong to whoever had them painted, and go where their career goes. Here are only those of the player whose career is
// open; the others wait in the store, with all that belongs to them, until their player comes back.
namespace game::Database {

std::string LiveryAccount();                   // whose are here; empty: the machine's
void ShowLiveriesOf(const std::string& user);  // empty: nobody is signed in

std::vector<LiveryUnlocked> LiveriesUnlocked();
std::optional<LiveryUnlocked> GetLiveryUnlockedRecord(int truckOID);
std::optional<LiveryUnlocked> FindLivery(int truckOID);  // whoever owns it
bool IsLiveryOwnedByEventId(std::string_view eventObjectId);

void LoadLiveryTrucks();  // into the catalogue, when the store opens: also after another career came into its place
// A new truck; gives its OID. Without `upload`, its first change sends it.
int SetUnlockedLivery(const TruckAsset& fromTemplate, std::string userLiveryTruckId = {}, bool upload = true);
void AddLiveryTruck(LiveryUnlocked& record);  // the same for a record that is complete but for its truck
bool IsOnlyLookedAt(int truckOID);            // made to see its body, and left as it came. Nobody else has heard of it
void DeleteLiveryUnlockedRecord(const LiveryUnlocked&);  // with all that was kept for it

inline constinit engine::Event<> OnLiveryCollectionChanged;  // some came or went, or got other names

// ---- What the record of a truck says. Empty texts for other trucks

std::string GetLiveryEventObjectId(int truckOID);
std::string GetLiveryKtx2Url(int truckOID);
std::string GetLiveryUserLiveryTruckId(int truckOID);
std::string GetLiveryModerationStatus(int truckOID);
std::string GetLiveryIconCapturedHash(int truckOID);
engine::DateTime GetLiveryModified(int truckOID);
std::optional<std::string> GetTruckNameOverride(int truckOID);  // nothing: it is called like its template

// Nothing happens for other trucks, nor when the value is the same.
void SetLiveryKtx2Url(int truckOID, std::string_view);
void SetLiveryIconCaptured(int truckOID, std::string_view hash);
void SetLiveryIconConfirmed(int truckOID, std::string_view hash);
void SetLiveryEventObjectId(int truckOID, const std::string& eventObjectId, bool upload);
void SaveTruckNameOverride(int truckOID, const std::string& displayName, bool upload);

// An icon that was made here, and that the server has not confirmed.
struct LiveryIconWork {
    int truckOID;
    std::string eventObjectId, capturedHash;
};
std::vector<LiveryIconWork> GetLiveriesNeedingIconUpload();

// ---- Templates

TruckAsset* LiveryTemplateByBody(std::string_view body);       // the case of letters does not matter; nullptr: none
TruckAsset* LiveryTemplateByEventName(std::string_view name);  // by body, or by name
int LeaderboardTruckOID(int truckOID);                         // painted trucks count as their template
int LeaderboardTemplateOID(int truckOID, std::string_view liveryBodyName);

}  // namespace game::Database
