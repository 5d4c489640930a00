#include "game/scripting/ide/bundle/stamp.h"

#include "engine/assets/hash.h"

namespace game {

ScriptBundleStamp ScriptBundleStamp::Of(const ScriptingProfile& profile, std::string gameVersion) {
    ScriptApiDigestInput all = profile.ToDigestInput();
    all.maxChars = 0;
    all.examples.clear();  // left out, since a backend may give other examples
    const std::string digest = engine::Sha256(engine::AsBytes(ScriptApiDigest::Build(all)));
    return {ScriptBundleManifest::ComputeBundleId(ScriptBundleManifest::FileDigests{{"api.md", digest}}),
            std::move(gameVersion)};
}

}  // namespace game
