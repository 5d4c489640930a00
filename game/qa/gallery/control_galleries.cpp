#include <string>
#include <vector>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/ui/focus.h"

// The galleries of the engine's plain controls write down what happened last, so that a tour can tell.
namespace game {

using namespace engine;
namespace doc = engine::ui::doc;
namespace sprite = engine::ui::sprite;

// Stands in scenes/gallery/documents.
class DocumentGallery final : public Behaviour {
public:
    void OnUpdate() override {
        const doc::Ptr<doc::Element> root = Get<doc::Document>()->Root();
        if (!root) return;
        if (!std::exchange(wired_, true)) Wire(*root);
        MoveFocusByKeys(*root);
    }

    static void Describe(Type<DocumentGallery>& t) { t.Name("DocumentGallery").Base<Behaviour>(); }

private:
    template <class T> static void Report(doc::Element& root, doc::Label* answer) {
        root.On<doc::Changed<T>>([answer](doc::Changed<T>& e) {
            if (!e.target->Name().empty()) answer->Set(fmt::format("{}: {}", e.target->Name(), e.now));
        });
    }

    void Wire(doc::Element& root) {
        doc::Label* const answer = root.Find<doc::Label>("answer").get();
        Report<bool>(root, answer);
        Report<int>(root, answer);
        Report<float>(root, answer);
        Report<std::string>(root, answer);
        for (const auto& button : root.FindAll<doc::Button>())
            presses_.push_back(button->clicked.Add([answer, name = button->Name()] { answer->Set("pressed " + name); }));
        root.Find<doc::Image>()->Set(Assets::Load<Texture>("UI/parts/knob"));

        const auto laps = root.Find<doc::ListView>();
        laps->focusable = true;
        laps->make = [] { return std::make_shared<doc::Label>(); };
        laps->bind = [](doc::Element& row, int i) { static_cast<doc::Label&>(row).Set(fmt::format("# {}", i + 1)); };
        laps->SetCount(12);
    }

    bool wired_ = false;
    std::vector<Subscription> presses_;
};

// Stands in scenes/gallery/sprites.
class SpriteGallery final : public Behaviour {
public:
    Ref<sprite::Label> answer;

    void OnStart() override {
        for (sprite::Button* button : GetAll<sprite::Button>(Where::Below))
            button->input = [this](const sprite::Input& event) {
                if (event.gesture == sprite::Gesture::Tap) answer->Set(fmt::format("pressed {}", event.control->Name()));
            };
        Get<sprite::Slider>(Where::Below)->changed = [this](float value) {
            answer->Set(fmt::format("volume: {:.2f}", value));
        };
    }

    static void Describe(Type<SpriteGallery>& t) {
        t.Name("SpriteGallery").Base<Behaviour>();
        t.Field("answer", &SpriteGallery::answer);
    }
};

}  // namespace game
