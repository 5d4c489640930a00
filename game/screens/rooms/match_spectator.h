#pragma once

#include <functional>
#include <span>
#include <string>

#include "game/framework/localization/language_key.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

class TruckRoot;

// For players who aren't driving in a match: they see another player's truck, can change its cameras, go on to the next
// truck, and leave.
class MatchSpectator final : public UXMLController {
public:
    // `ownMenu`: there is no pause menu yet, since the player has not driven
    static MatchSpectator& Begin(bool ownMenu, std::function<void()> onSwap);
    void End();  // ends at once, since a run may take over the pause menu

    // Uses the kind of camera that the player has chosen.
    void Watch(TruckRoot&, const engine::Transform& arenaCameras);
    void Watch(TruckRoot&, std::span<const engine::Vec3> tvCameras);
    TruckRoot* Watched() const;
    void OfferOthers(bool others) { others_ = others; }  // whether there are other trucks to switch to
    void ShowNextDriver(const std::string& name);        // the driver whose turn is next; empty: nobody
    void ShowNote(const LanguageKey&);                   // why the player only watches
    static LanguageKey NextMatch() { return {"mp_late_next_match", "YOU PLAY IN THE NEXT MATCH"}; }

    void OnUpdate() override;
    static void Describe(engine::Type<MatchSpectator>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &UIPanelSettingsFactory::CreateDialog(95); }
    bool WireUI(doc::Element& root) override;
    void ChangeCamera();
    void ShowCamera();

    std::function<void()> onSwap_;
    engine::Ref<TruckRoot> truck_;
    std::string camera_ = "TV (Camera 1-4)", next_, note_;
    MenuKeys keys_;
    double cameraShownUntil_ = 0;
    bool others_ = false;
};

}  // namespace game
