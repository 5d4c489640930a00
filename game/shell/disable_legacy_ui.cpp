#include "game/shell/disable_legacy_ui.h"

#include "engine/types/type.h"

namespace game {

TokenBucket& DisableLegacyUI::Bucket() {
    static auto& bucket = *new TokenBucket;  // never destroyed: tokens may end later than statics
    return bucket;
}

void DisableLegacyUI::Describe(engine::Type<DisableLegacyUI>& t) { t.Name("DisableLegacyUI").Base<Behaviour>(); }

}  // namespace game
