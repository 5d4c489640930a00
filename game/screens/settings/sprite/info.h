#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "game/framework/ui/canvas_names.h"
#include "game/screens/settings/sprite/button_menu.h"

namespace game {

// The credits as a sprite menu. They are those of the document "UI/ui_info".
class UIInfo_Old final : public ButtonMenu {
public:
    static UIInfo_Old& Create();  // if it is open already, the credits begin anew

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<UIInfo_Old>&);

private:
    void OnEscapeKey() override;

    engine::Vec3 orgPosition_;  // from where the credits rise
    float up_ = 0;              // how far, before they begin anew
};

// Fills a list of the sprite kit with the objects that lie beside it.
class UICredits final : public engine::Behaviour {
public:
    engine::Ref<sprite::ScrollList> list;

    void OnAwake() override;
    static void Describe(engine::Type<UICredits>&);
};

// A message on a canvas that pops up and goes when it is closed.
class UIInfoPanel final : public engine::Behaviour {
public:
    engine::Ref<canvas::RectTransform> panel;
    engine::Ref<canvas::Label> messageText;
    engine::Ref<canvas::Button> closeButton;
    engine::Event<> onCloseAction;

    static UIInfoPanel& Create(std::string message, std::function<void()> OnClose = {});
    void Close();

    void OnAwake() override;
    static void Describe(engine::Type<UIInfoPanel>&);
};

// For a button of a template: its click can open a page in the browser.
class OpenURLButton final : public engine::Behaviour {
public:
    std::string url;

    void Open();

    static void Describe(engine::Type<OpenURLButton>&);
};

}  // namespace game
