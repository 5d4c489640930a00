#pragma once

#include <optional>

#include "game/framework/ui/uxml_controller.h"

namespace game {

// The pill that testers can drag about: it reports a bug, and leads to everything else that is theirs.
class SnagwireDebugWidget final : public UXMLController {
public:
    static void Show();  // only works for testers
    static void Hide();  // hides it until the game is started again

    void OnUpdate() override;
    static void Describe(engine::Type<SnagwireDebugWidget>&);

private:
    doc::Document* ResolveDocument() override;
    doc::PanelSettings* CreatePanelSettings() override;
    void ConfigureDocument(doc::Document&) override;
    bool WireUI(doc::Element& root) override;

    void OpenMenu(bool open);
    void ShowGoalMode();
    void Drag(const doc::PointerMove&);

    struct Grip {
        int pointer;
        engine::Vec2 from, pill;
    };
    doc::Ptr<doc::Element> pill_, menu_, behind_;
    std::optional<Grip> grip_;
    doc::Timer blink_;
};

}  // namespace game
