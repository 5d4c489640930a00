#pragma once

#include "game/scripting/host/ui/mirror/client.h"
#include "game/scripting/host/ui/mirror/host.h"

namespace game {

// In a match the scripts run on the host only. This shows their UI to the other players; a peer uses one of its halves.
class ScriptUiMirror final : public ScriptUiMirrorHost, public ScriptUiMirrorClient {
public:
    explicit ScriptUiMirror(const MirrorFonts& fonts = {}, UiLimits limits = {})
        : ScriptUiMirrorHost(fonts), ScriptUiMirrorClient(fonts, limits) {}
};

}  // namespace game
