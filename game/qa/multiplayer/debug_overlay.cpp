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
        if (!visible_) return;
        // The title stands between two strokes. They are drawn, since no font of the game has a sign for them.
        static const ui::gui::Look stroke = [] {
            ui::gui::Look look = ui::gui::Skin(ui::gui::Part::Label);
            look.normal.fill = look.normal.text;
            return look;
        }();
        ui::gui::Label(Rect{10, 20, 30, 1}, "", &stroke);
        ui::gui::Label(Rect{46, 10, 344, 20}, "MP DEBUG");
        ui::gui::Label(Rect{124, 20, 176, 1}, "", &stroke);
        ui::gui::Label(Rect{10, 10, 380, 220}, Text());
    }

    static void Describe(Type<MultiplayerDebugOverlay>&);

private:
    static std::string Text() {
        const NetworkSession* const runner = FusionUtility::Runner();
        const SessionInfo* const info = runner ? runner->Info() : nullptr;
        return fmt::format(
            "\nState:       {}\nSession:     {}\nRTT:         {}\nReassemblyEvictions: {}\n"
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
