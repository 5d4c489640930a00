#pragma once

#include <functional>
#include <string>

#include "game/framework/ui/user_interface.h"

// Panels to tune numbers while the game runs.
namespace game {

// A number, with a slider and a field.
class TweakerUIControl final : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> text;
    engine::Ref<canvas::InputField> input;
    engine::Ref<canvas::Slider> slider;

    void Initialize(std::string description, float current, float minimum, float maximum,
                    std::function<void(float)> changed);
    void UpdateValue(float);

    static void Describe(engine::Type<TweakerUIControl>&);

private:
    void OnSlid(float);
    void OnTyped(const std::string&);
    void ShowValue();

    std::function<void(float)> changed_;
};

class TweakerUI final : public engine::Behaviour {
public:
    struct IListener {
        virtual void Load() = 0;
        virtual void SaveAs() = 0;
    };

    engine::Ref<canvas::Label> headingText, displayTemplate;
    engine::Ref<canvas::Button> loadButton, saveButton;
    engine::Ref<TweakerUIControl> rangeTemplate;
    engine::Ref<engine::Transform> contentParent;

    void Initialize(IListener&, std::string name);  // the listener must outlive the panel
    TweakerUIControl& AddTweakRange(std::string name, float current, float minimum, float maximum,
                                    std::function<void(float)> changed);
    canvas::Label& AddTweakDisplay(std::string text);

    static void Describe(engine::Type<TweakerUI>&);
};

// The screen that holds such panels.
class TweakerMenuUI final : public UI {
public:
    engine::Ref<engine::Transform> contentParent;
    engine::Ref<TweakerUI> tweakerTemplate;

    static void Describe(engine::Type<TweakerMenuUI>&);
};

}  // namespace game
