#include "game/framework/core/version_data.h"

#include "engine/types/type.h"

namespace game {

std::string VersionScriptableObject::GetFullVersion() const {
    std::string version = bundleVersionString;
    if (buildNumber > 0) version += "." + std::to_string(buildNumber);
    if (!featureName.empty()) version += "-" + featureName;
    return version;
}

void VersionScriptableObject::Describe(engine::Type<VersionScriptableObject>& t) {
    t.Name("VersionScriptableObject").Base<engine::DataAsset>();
    t.Field("bundleVersionString", &VersionScriptableObject::bundleVersionString);
    t.Field("buildNumber", &VersionScriptableObject::buildNumber);
    t.Field("revisionNumber", &VersionScriptableObject::revisionNumber);
    t.Field("branchName", &VersionScriptableObject::branchName);
    t.Field("featureName", &VersionScriptableObject::featureName);
}

}  // namespace game
