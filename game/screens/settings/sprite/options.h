#pragma once

#include "engine/core/event.h"
#include "game/screens/settings/sprite/button_menu.h"
#include "game/shell/quality.h"

// The options as sprite menus: a hub, and a page for each kind of setting.
namespace game {

class UIOptions final : public ButtonMenu {
public:
    static UIOptions& Create() { return Shown<UIOptions>("ui_options"); }
    static void CreateFromPause();  // opens the options so that their back button leads to the pause menu

    void OnAwake() override;
    static void Describe(engine::Type<UIOptions>&);

private:
    void OnEscapeKey() override;

    bool createFromPause_ = false;
};

// The truck's driver gets the changes when this menu is closed.
class UIControlsMenu final : public ButtonMenu {
public:
    static void Create() { Shown<UIControlsMenu>("ui_controls").Refresh(); }

    void OnAwake() override;
    static void Describe(engine::Type<UIControlsMenu>&);

private:
    void Refresh();
    void ShowTypes(bool);
    void OnEscapeKey() override;
};

class UISound final : public ButtonMenu {
public:
    static void Create();

    void OnAwake() override;
    static void Describe(engine::Type<UISound>&);

private:
    void OnEscapeKey() override;

    engine::Subscription songChanged_;
};

// The names of its buttons are language codes.
class UILanguage final : public ButtonMenu {
public:
    static void Create() { Shown<UILanguage>("ui_language"); }
    void ChangeLanguage(std::string_view isoCode);

    void OnAwake() override;
    static void Describe(engine::Type<UILanguage>&);

private:
    void OnEscapeKey() override;
};

// Edits a copy of the quality settings, which only Apply keeps.
class UIPerformance final : public ButtonMenu {
public:
    static void Create();

    void OnAwake() override;
    static void Describe(engine::Type<UIPerformance>&);

private:
    template <class Level> void WireLevel(const std::string& row, Level&, Level highest);
    void Refresh();
    void Apply();
    void OnEscapeKey() override;

    DetailQuality detailQuality_{};
    ShadowQuality shadowQuality_{};
    TextureQuality textureQuality_{};
    bool toggleCustomResolution_ = false;
};

}  // namespace game
