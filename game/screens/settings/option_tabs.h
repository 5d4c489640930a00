#pragma once

#include <optional>
#include <string>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "game/driving/input/touch_input.h"
#include "game/screens/settings/option_list.h"
#include "game/shell/quality.h"

// The tabs of the options. Each reads its settings from the code that uses them, and applies changes at once, unless it says
// otherwise.
namespace game {

class UIOptionsGameplay final : public UIOptionTab {
public:
    static void ToggleWheelPhysics(bool alternative);  // also changes the trucks that drive now

    void Fill(OptionList&) override;

private:
    engine::Subscription pingsUpdated_;
};

// The controls on the screen, the steering, and which keys do what.
class UIOptionControls final : public UIOptionTab {
public:
    enum class Type { Tap, Joystick, DualJoysticks, Tilt };

    static Type GetCurrentControlType();  // returns Tap if the two modes belong to no type
    static void OnSelectControlType(Type);

    UIOptionControls();
    ~UIOptionControls() override;  // stores the sensitivity, and hands all to whoever drives now
    void Fill(OptionList&) override;

private:
    float sensitivityValue_;
};

class UIOptionSound final : public UIOptionTab {
public:
    void Fill(OptionList&) override;

private:
    std::string currentTrackText_;
    engine::Subscription songChanged_;
};

// Changes are seen at once, but for the resolution. Only Apply keeps them: leaving the tab brings back what was set before.
class UIOptionGraphics final : public UIOptionTab {
public:
    ~UIOptionGraphics() override { Cancel(); }
    void Fill(OptionList&) override;

    void OnApplyClick();
    void Cancel();

private:
    struct Entries {
        DetailQuality detail = Quality::Detail();
        ShadowQuality shadow = Quality::Shadow();
        TextureQuality texture = Quality::Texture();
        bool resolutionEnabled = Quality::ResolutionEnabled();
        float resolutionValue = Quality::ResolutionValue();

        bool operator==(const Entries&) const = default;
    };

    template <class Level> void AddLevel(OptionList&, std::string_view caption, Level&, std::vector<std::string> names);

    Entries entries_;
};

class UIOptionLanguage final : public UIOptionTab {
public:
    static void ChangeLanguage(std::string_view isoCode);  // takes English if the game doesn't have the language

    void Fill(OptionList&) override;
};

// The copies of the career that are kept with the account, or on this machine without one.
class UIOptionSavedGames final : public UIOptionTab {
public:
    void Fill(OptionList&) override;

private:
    struct Shown;  // the text beside the button

    engine::Task<> work_;
};

// Which build this is, and on which machine: for reports of faults.
class UIOptionDebug final : public UIOptionTab {
public:
    void Fill(OptionList&) override;
};

}  // namespace game
