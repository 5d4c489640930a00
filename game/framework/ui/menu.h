#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "game/framework/core/pausable.h"
#include "game/framework/localization/language_info.h"
#include "game/framework/qa/snagwire_panel.h"

namespace engine::ui::sprite {
class Control;
class Label;
}  // namespace engine::ui::sprite

namespace game {

// The base of menus and displays that are made of the sprite kit. Those that exist are known by the names of their objects;
// the one nearest to the camera takes the back key. Whoever overrides one of the events calls that of the base too.
class Menu : public Pausable, public ISnagwirePanel {
public:
    bool escapable = false;  // whether the back key can hide the menu
    bool hideOnStart = false;
    bool logEventScreenViewOnEnable = true;

    bool Visibility() const { return visibility_; }
    virtual void SetVisibility(bool);  // switches the menu's object on or off
    bool RenderersEnabled() const { return renderersEnabled_; }
    void SetRenderersEnabled(bool);  // shows or hides all that it draws. The menu keeps running

    static Menu* Front();  // the visible one nearest to the camera; nullptr: there is none
    static bool IsActive(std::string_view name);
    static void ToggleOff(const std::vector<const Menu*>& exclude = {});  // hides all menus except these
    static void ToggleOn();                                               // shows the menus again that ToggleOff has hidden

    // Finds a label by the name of its object, or by the path from the root: "ui_options/Panel/Title". nullptr: there is
    // none.
    static engine::ui::sprite::Label* GetText(std::string_view name);

    // Times in game seconds. A button can be pressed from the call that fades it in to the call that fades it out.
    static void FadeInButton(engine::ui::sprite::Control&, float delay, float duration, std::function<void()> ended = {},
                             std::function<void()> began = {});
    static void FadeOutButton(engine::ui::sprite::Control&, float delay, float duration, std::function<void()> ended = {},
                              std::function<void()> began = {});

    void DescribePanel(SnagwirePanelInfo&) const override;

    void OnAwake() override;
    void OnEnable() override;
    void OnStart() override;  // also before the first change of visibility. `started_` tells whether it has run
    void OnUpdate() override {}
    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<Menu>&);

protected:
    virtual void OnVisibility() {}
    virtual void OnUpdateLanguage() {}  // texts must be set again. Also once in the beginning
    virtual void OnEscapeKey();

    void SwitchObject(bool);  // as SetVisibility, but Front does not notice
    void RefreshLanguageIfChanged();

    bool started_ = false, visibility_ = false;

private:
    bool IsFrontMenu() const;
    engine::Task<void> OnUpdatePlacements();

    std::string genericName_;  // without "(Clone)"
    bool renderersEnabled_ = true;
    LanguageId shownLanguage_{};
    bool languageShown_ = false;
};

}  // namespace game
