#include <fmt/format.h>

#include "engine/input/input.h"
#include "engine/net/session/regions.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/multiplayer/rooms/gamemodes.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"

using namespace engine;

namespace game {

// Shows how good the connection is. The back-quote key opens it.
class MultiplayerDebugOverlay final : public Behaviour {
public:
    void OnUpdate() override { visible_ ^= Input::Pressed(Key::Backquote); }
    void OnGui() override {
        if (visible_) ui::gui::Label(Rect{10, 10, 380, 220}, Text());
    }

    static void Describe(Type<MultiplayerDebugOverlay>&);

private:
    static std::string Text() {
        const NetworkSession* const runner = FusionUtility::Runner();
        const SessionInfo* const info = runner ? runner->Info() : nullptr;
        return fmt::format(
            "─── MP DEBUG ──────────────────\nState:       {}\nSession:     {}\nRTT:         {}\nReassemblyEvictions: {}\n"
            "Gamemodes:   {}\nRegions:     {}",
            NameOf(FusionLauncher::connectionStatus),
            info ? fmt::format("{0} ({1}/{2})", info->name, info->players, info->mostPlayers) : "—",
            info ? fmt::format("{0} ms", int(runner->RoundTrip() * 1000)) : "—",
            FusionLauncher::reliableDataReassemblyEvictionsThisSession, FusionGamemodes::All().size(), Regions::all.size());
    }

    bool visible_ = false;
};

void MultiplayerDebugOverlay::Describe(Type<MultiplayerDebugOverlay>& t) {
    t.Name("MultiplayerFusion.MultiplayerDebugOverlay").Base<Behaviour>();
}

}  // namespace game
