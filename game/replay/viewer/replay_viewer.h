#pragma once

#include <memory>

#include "game/framework/ui/input/stick_pointer.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// Plays the session's last recording, and lets the player edit it. While nothing plays it is only a button that offers to.
// It closes by itself when there is nothing to watch any more.
class ReplayViewer final : public UXMLDialog {
public:
    ReplayViewer();
    ~ReplayViewer() override;

    static void Offer();
    static void Play() { Begin(false); }      // plays at once. Leaving the replay closes the viewer
    static void PostVideo() { Begin(true); }  // like Play, but also makes a film
    static void Dismiss();

    void OnUpdate() override;
    void OnLateUpdate() override;

    static void Describe(engine::Type<ReplayViewer>&);

private:
    struct Parts;

    int PanelSortingOrder() const override { return 31500; }
    doc::PanelSettings* CreatePanelSettings() override {
        return &UIPanelSettingsFactory::CreateWorkbench(PanelSortingOrder());
    }
    std::span<const PadHint> PadHints() const override;
    std::string DialogRootName() const override { return "viewer"; }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void OnUnwire() override;
    bool OnBackRequested() override;

    static void Begin(bool filming);
    void BeginWatching();
    void StopWatching();
    void RefreshOffer() const;

    void AimOrNot();
    void StopAiming();

    std::unique_ptr<Parts> parts_;
    // a cross-hair for controllers, since the timeline and the picture only react to pointers
    std::optional<StickPointer> pointer_;
    void ToggleSaved() const;

    bool autoWatch_ = false, autoExport_ = false;
};

}  // namespace game
