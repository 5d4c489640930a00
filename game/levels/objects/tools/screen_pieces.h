#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/maths.h"
#include "game/framework/localization/localizer.h"
#include "game/framework/ui/binding/data_binding.h"
#include "game/online/community/content.h"

namespace engine::ui::canvas {
class Image;
}

// Small pieces of the screens of level tools.
namespace game {

// A sprite that stays at its object's place on the screen.
class Sprite2DGizmoHandler final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Image> image;

    static std::optional<engine::Vec2> TryGetScreenPoint(
        engine::Vec3);  // nothing: it is behind the camera, or there is none
    void SetPositionFromWorldPoint(engine::Vec3);
    void SetScreenPosition(engine::Vec2);
    void SetOffScreen();

    void OnAwake() override;
    static void Describe(engine::Type<Sprite2DGizmoHandler>&);

private:
    void Follow();
};

class HeaderContentUI final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Label> headerTitle;

    void InitializeHeader(const LanguageKey&);  // sets the title and shows the header
    static void Describe(engine::Type<HeaderContentUI>&);
};

// Shows hidden elements of the document on its object, for people who design it.
class UIToolkitPreviewHost final : public engine::Behaviour {
public:
    std::vector<std::string> alsoShow{"dialog"};  // the first that is found also gets the style sheets of the root

    void Apply();

    void OnEnable() override { Apply(); }
    static void Describe(engine::Type<UIToolkitPreviewHost>&);
};

// Takes community content, and passes on the source of its picture; for a level, that of the small picture.
class ThumbnailDataBinding final : public DataBinding<std::shared_ptr<IPreviewImageSource>> {
public:
    void BindValue(const engine::Value& content) override;
    static void Describe(engine::Type<ThumbnailDataBinding>&);
};

}  // namespace game
