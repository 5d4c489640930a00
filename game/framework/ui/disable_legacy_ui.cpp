#include "game/framework/ui/disable_legacy_ui.h"

#include "engine/core/lifecycle.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/framework/ui/user_interface.h"

namespace game {

static void AddToCanvas(engine::Behaviour& screen) {
    if (dynamic_cast<PopupDialog*>(&screen)) screen.GetObject().Add<DisableLegacyUI>();
}
static engine::Subscription screenCreated;
static const engine::StartupHook hook{engine::Startup::BeforeFirstScene,
                                      [] { screenCreated = UI::onCreateUiHook.Add(&AddToCanvas); }};

TokenBucket& DisableLegacyUI::Bucket() {
    static auto& bucket = *new TokenBucket;  // never destroyed: tokens may end later than statics
    return bucket;
}

void DisableLegacyUI::Describe(engine::Type<DisableLegacyUI>& t) { t.Name("DisableLegacyUI").Base<Behaviour>(); }

}  // namespace game
