#pragma once

#include <string>

#include "engine/assets/data_asset.h"

namespace game {

// Version and branch of this build, from the asset "VersionData".
class VersionScriptableObject final : public engine::DataAsset {
public:
    std::string bundleVersionString = "2.9.441";
    int buildNumber = 0, revisionNumber = 0;
    std::string branchName, featureName;

    std::string GetFullVersion() const;  // "2.9.441.57-beta"

    static void Describe(engine::Type<VersionScriptableObject>&);
};

}  // namespace game
