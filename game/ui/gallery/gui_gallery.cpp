#include <string>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/scene/behaviour.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"

namespace game {

using namespace engine;
namespace gui = engine::ui::gui;

// All controls of the immediate GUI, to be looked at. Stands in scenes/gallery/gui.
class GuiGallery final : public Behaviour {
public:
    void OnGui() override {
        gui::Area({48, 48, 360, 704}, &gui::Skin(gui::Part::Box));
        gui::Label("<b>DAMAGE TESTER</b>");
        action_ = gui::Grid(action_, kActions, 2);
        gui::Label("Dent power  " + std::to_string(power_).substr(0, 4));
        power_ = gui::Slider(power_, 0, 1);
        gui::Row();
        for (const char* load : {"Pebble", "Cannon", "Wrecker"})
            if (gui::Button(load)) last_ = load;
        gui::End();
        soft_ = gui::Toggle(soft_, "Soft contacts");
        gui::enabled = soft_;
        if (gui::Button("Only with soft contacts", {.height = 40})) last_ = "soft";
        gui::enabled = true;
        gui::Label("Title:");
        title_ = gui::Field(title_);
        gui::Label("What happened:");
        story_ = gui::Field(story_, 3);
        gui::Stretch();
        gui::Row();
        if (gui::Button("Dismiss", {.height = 36})) last_ = "dismiss";
        gui::Stretch();
        if (gui::Button("Submit report", {.width = 160, .height = 36})) last_ = "submit";
        gui::End();
        gui::End();

        gui::Area({440, 48, 360, 320}, &gui::Skin(gui::Part::Box));
        gui::Label("Last pressed: " + last_);
        scroll_ = gui::Scroll(scroll_, {.height = 250});
        for (int i = 1; i <= 30; i++) gui::Label("a frame of the stack, number " + std::to_string(i));
        gui::End();
        gui::End();

        if (const auto* knob = Assets::Load<Texture>("UI/parts/knob"))
            for (int i = 0; i < 6; i++) {
                gui::Turn(float(i) * 60, {620, 560});
                gui::tint = Colour::White().WithAlpha(1 - float(i) * 0.15f);
                gui::Picture({660, 530, 60, 60}, *knob);
                gui::End();
            }
        gui::tint = Colour::White();
    }

    static void Describe(Type<GuiGallery>& t) { t.Name("GuiGallery").Base<Behaviour>(); }

private:
    static constexpr std::string_view kActions[] = {"Dent", "Scrape", "Smash", "Shoot"};

    int action_ = 0;
    float power_ = 0.4f;
    bool soft_ = true;
    std::string title_, story_ = "It flew\nover the bus", last_ = "nothing";
    Vec2 scroll_;
};

}  // namespace game
