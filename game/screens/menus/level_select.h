#pragma once

#include <functional>
#include <string_view>

#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/framework/util/lint.h"

namespace game {

class SingleEventLevelController;
struct LevelAsset;
struct TruckAsset;

// Steps through the levels of the career, each in front of its arena, and starts an event in one that is open. The level
// that it shows becomes the profile's and the current one.
class SinglePlayerLevelSelectMenu final : public UXMLController {
public:
    // Changes the caller's own index into the catalogue's levels; the variable must outlive the menu. The caller gets the
    // name of each button that starts an event, and "event_back" when the menu has closed.
    static SinglePlayerLevelSelectMenu& Create(lint& selectedLevel, const TruckAsset&,
                                               std::function<void(std::string_view)> onButton);

    engine::Event<> onClose;

    void GotoNextLevel();
    void GotoPreviousLevel();
    void Refresh();
    void EventBack();  // closes it. The back key is for the caller to hear

    void OnUpdate() override;
    static void Describe(engine::Type<SinglePlayerLevelSelectMenu>&);

private:
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    void WireButtons(doc::Element& root);
    void WireToggles(doc::Element& root);

    const LevelAsset& Selected() const;
    void LoadLevel(const LevelAsset&);
    void ShowLevel(const LevelAsset&);
    void ShowCareer();
    void LoadTruckStats();

    engine::Ref<SingleEventLevelController> singleEventLevelController_;
    lint* selectedLevel_ = nullptr;
    const TruckAsset* truck_ = nullptr;
    std::function<void(std::string_view)> onButton_;
    MenuKeys keys_;
    engine::Subscription closeHandler_;
};

}  // namespace game
