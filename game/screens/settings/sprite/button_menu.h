#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/ui/menu.h"

namespace game {

namespace sprite = engine::ui::sprite;

// A sprite menu of which there is one, made on first use, and which finds its controls by their paths below it.
// What a label says in the template is the key of its translation; those that code writes begin empty.
class ButtonMenu : public Menu {
public:
    void OnAwake() override;
    static void Describe(engine::Type<ButtonMenu>&);

protected:
    // Makes the menu without showing it, or finds the one that exists
    template <class T> static T& Hidden(std::string_view name) {
        if (T* known = engine::Find::First<T>(engine::Inactive::Include)) return *known;
        return *Make(name).Get<T>();
    }
    template <class T> static T& Shown(std::string_view name) {
        T& menu = Hidden<T>(name);
        menu.SetVisibility(true);
        return menu;
    }

    engine::SceneObject& At(std::string_view path) const;  // throws if there is no such object
    sprite::Slider& SliderAt(std::string_view path) const { return *At(path).Get<sprite::Slider>(); }
    void OnTap(std::string_view path, std::function<void()>);  // also plays the sound of a tap
    void Write(std::string_view path, std::string_view english);
    void Highlight(std::string_view button, bool);

    void OnUpdateLanguage() override;

private:
    static engine::SceneObject& Make(std::string_view name);

    std::vector<std::pair<engine::Ref<sprite::Label>, std::string>> captions_;
};

}  // namespace game
