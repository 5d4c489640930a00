#pragma once

#include <string_view>
#include <vector>

#include "game/framework/ui/menu.h"

namespace engine::ui::sprite {
class Control;
class Part;
class Placement;
class ProgressBar;
}  // namespace engine::ui::sprite

// Small displays that are little more than their labels. The code that shows a display fills them in.
namespace game {

class UITimerCountDown;

// "ui_progress": a bar with a message, over everything else.
class UIProgress final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::sprite::ProgressBar> progressBar;
    engine::Ref<engine::ui::sprite::Label> message;

    // Makes the bar, or begins anew with the one that is there. Generator::UI files it under "ui_progress"
    static void Create(std::string_view message);
    static float Progress();  // 0 to 1. These three do nothing while there is none
    static void SetProgress(float);
    static void SetMessage(std::string_view);

    static void Describe(engine::Type<UIProgress>&);

private:
    static inline engine::Ref<UIProgress> instance_;
};

// "ui_point_to_point": the clock of such a run, and what earns each of its three stars.
class UIPointToPoint final : public Menu {
public:
    engine::Ref<engine::SceneObject> timerHolder;
    engine::Ref<UITimerCountDown> timer;
    engine::Ref<engine::ui::sprite::Label> objective1Text, objective2Text, objective3Text;
    engine::Ref<engine::ui::sprite::Part> star1, star2, star3;
    engine::Ref<engine::ui::sprite::Placement> goals;

    // Call it at green: the goals stand beside the start lights, and take their place once those are gone
    void LeaveLights();

    static void Describe(engine::Type<UIPointToPoint>&);
};

// "ui_locked": why something cannot be had yet.
class UILocked final : public Menu {
public:
    engine::Ref<engine::ui::sprite::Label> message;

    static void Describe(engine::Type<UILocked>&);
};

class UIMultiScores final : public Menu {
public:
    std::vector<engine::Ref<engine::ui::sprite::Label>> scores;
    engine::Ref<engine::ui::sprite::Label> practiseLeavers;

    static void Describe(engine::Type<UIMultiScores>&);
};

// A trophy in a sprite menu.
class UITrophyOld final : public engine::Behaviour {
public:
    std::vector<engine::Ref<engine::ui::sprite::Part>> trophies;

    void Set(int val);  // shows the trophy with this number; if there is none, shows nothing
    void Hide() { Set(-1); }

    static void Describe(engine::Type<UITrophyOld>&);
};

// "ui_screen_button": takes a tap anywhere.
class UIScreenButton final : public Menu {
public:
    engine::Ref<engine::ui::sprite::Control> screenButton;

    static void Describe(engine::Type<UIScreenButton>&);
};

// Marks the camera of the sprite menus.
class UICameraOrtho final : public engine::Behaviour {
public:
    static UICameraOrtho& Instance();  // creates a bare object if the scene has none

    static void Describe(engine::Type<UICameraOrtho>&);
};

}  // namespace game
