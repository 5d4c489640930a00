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

// Small things on the screen that level tools are made of.
namespace game {

class HeaderContentUI final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Label> headerTitle;

    void InitializeHeader(const LanguageKey&);  // and shows it
    static void Describe(engine::Type<HeaderContentUI>&);
};

// Takes community content, and holds what has its picture: of a level the small one.
class ThumbnailDataBinding final : public DataBinding<std::shared_ptr<IPreviewImageSource>> {
public:
    void BindValue(const engine::Value& content) override;
    static void Describe(engine::Type<ThumbnailDataBinding>&);
};

}  // namespace game
