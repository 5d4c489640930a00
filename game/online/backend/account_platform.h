#pragma once

#include "game/framework/platform/native_platform_none.h"

namespace game {

// Keeps a signed-in player's saved games with their account, so that they can be found on any machine. Without an account
// they are kept on this one, and whoever plays here sees them. Names of those hold a "~" while somebody is signed in.
//
// A machine writes under its own name: what another keeps stays, and is listed as "AUTO_SAVE_Monday.<machine>".
class AccountPlatform final : public NativePlatformNone {
public:
    engine::Task<std::vector<CloudSaveMetadata>> GetCloudSaves() override;
    engine::Task<std::optional<engine::DateTime>> GetMostRecentSaveTimestamp() override;
    engine::Task<bool> SaveToCloud(engine::Bytes data, engine::Bytes thumbnail, std::string filename) override;
    engine::Task<std::optional<engine::Bytes>> LoadFromCloud(std::string filename, std::string deviceName) override;
    engine::Task<bool> DeleteCloudSave(std::string filename) override;
};

}  // namespace game
