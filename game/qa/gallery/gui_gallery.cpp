#include <string>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/scene/behaviour.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"

namespace game {

using namespace engine;
namespace gui = engine::ui::gui;

struct GalleryWords {
    std::string title, power, soft, onlySoft, story, dismiss, submit, last;
    std::string_view actions[4], loads[3];
};
static const GalleryWords kEnglish{"<b>DAMAGE TESTER</b>",
                                   "Dent power  ",
                                   "Soft contacts",
                                   "Only with soft contacts",
                                   "What happened:",
                                   "Dismiss",
                                   "Submit report",
                                   "Last pressed: ",
                                   {"Dent", "Scrape", "Smash", "Shoot"},
                                   {"Pebble", "Cannon", "Wrecker"}};
static const GalleryWords kArabic{"<b>اختبار الضرر</b>",   "قوة الصدمة  ", "تلامس ناعم",
                                  "مع التلامس الناعم فقط", "ماذا حدث:",    "تجاهل",
                                  "إرسال التقرير",         "آخر ضغطة: ",   {"انبعاج", "خدش", "تحطيم", "إطلاق"},
                                  {"حصاة", "مدفع", "محطم"}};

// All controls of the immediate GUI, to be looked at. Stands in scenes/gallery/gui.
class GuiGallery final : public Behaviour {
public:
    bool arabic = false;

    void OnGui() override {
        const GalleryWords& words = arabic ? kArabic : kEnglish;
        gui::Area({48, 48, 360, 704}, &gui::Skin(gui::Part::Box));
        gui::Label(words.title);
        action_ = gui::Grid(action_, words.actions, 2);
        gui::Label(words.power + std::to_string(power_).substr(0, 4));
        power_ = gui::Slider(power_, 0, 1);
        gui::Row();
        for (const std::string_view load : words.loads)
            if (gui::Button(load)) last_ = load;
        gui::End();
        soft_ = gui::Toggle(soft_, words.soft);
        gui::enabled = soft_;
        if (gui::Button(words.onlySoft, {.height = 40})) last_ = "soft";
        gui::enabled = true;
        title_ = gui::Field(title_);
        gui::Label(words.story);
        story_ = gui::Field(story_, 3);
        gui::Stretch();
        gui::Row();
        if (gui::Button(words.dismiss, {.height = 36})) last_ = "dismiss";
        gui::Stretch();
        if (gui::Button(words.submit, {.width = 160, .height = 36})) last_ = "submit";
        gui::End();
        gui::End();

        gui::Area({440, 48, 360, 320}, &gui::Skin(gui::Part::Box));
        gui::Label(words.last + last_);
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

    static void Describe(Type<GuiGallery>& t) {
        t.Name("GuiGallery").Base<Behaviour>();
        t.Field("arabic", &GuiGallery::arabic);
    }

private:
    int action_ = 0;
    float power_ = 0.4f;
    bool soft_ = true;
    std::string title_, story_ = "It flew\nover the bus", last_ = "nothing";
    Vec2 scroll_;
};

}  // namespace game
