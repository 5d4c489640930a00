#pragma once

#include "game/framework/platform/native_platform_none.h"

namespace game {

// Keeps a signed-in player's saved games with their account, so that they can be found on any machine. Without an account, and
// for as long as the server doesn't answer, they are kept on this one. Whoever plays here sees all that lie here; names of those
// hold a "~" and the owner's id while somebody is signed in.
//
// A machine writes under its own name: what another keeps stays, and is listed as "AUTO_SAVE_Monday.<machine>". A folder that was
// copied makes two machines of one name. So nothing is ever written over unless the new one has gone on from it: see SavedCareer.
class AccountPlatform final : public NativePlatformNone {
public:
    engine::Task<std::vector<CloudSaveMetadata>> GetCloudSaves() override;
    engine::Task<std::optional<engine::DateTime>> GetMostRecentSaveTimestamp() override;
    engine::Task<bool> SaveToCloud(engine::Bytes data, engine::Bytes thumbnail, std::string filename) override;
    engine::Task<std::optional<engine::Bytes>> LoadFromCloud(std::string filename, std::string deviceName) override;
    engine::Task<bool> DeleteCloudSave(std::string filename) override;
};

engine::Task<> SendWaitingSaves();  // what was saved here while the server was off goes to the account
bool AreAccountSavesListed();       // false: the server didn't answer when GetCloudSaves was called last
// The account's saved games, without pictures. Throws if the server doesn't answer. Each also says whether it has gone on
// from the career `open`.
engine::Task<std::vector<CloudSaveMetadata>> ListAccountSaves(SavedCareer open = {});
// latest state of the present player's career that is known to be in the account. Empty: there is none
std::string StateInAccount();

}  // namespace game
