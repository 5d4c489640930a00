#pragma once

#include <string>
#include <string_view>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Renderer;
class Texture;
}  // namespace engine
namespace engine::ui::sprite {
class Label;
}

namespace game {

// The board beside the truck while its paint is designed: its name, its style, and the picture that the player gave.
class ZOZizizaPosterBoard final : public engine::Behaviour {
public:
    void SetTruckName(std::string_view);
    void SetStyle(std::string_view);
    void SetReferenceImage(const engine::Texture*);  // nullptr: none
    void ClearReferenceImage() { SetReferenceImage(nullptr); }
    void Clear();

    void OnAwake() override;
    static void Describe(engine::Type<ZOZizizaPosterBoard>&);

private:
    engine::Ref<engine::ui::sprite::Label> truckNameText_, styleText_;
    engine::Ref<engine::Renderer> referenceImageRenderer_;
    engine::Ref<engine::SceneObject> referenceImageContainer_;
    std::string noStylePlaceholder_ = "Random Style", noNamePlaceholder_ = "Enter Truck Name";
    engine::Vec3 originalImageScale_;
};

}  // namespace game
