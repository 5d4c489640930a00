#include "game/screens/customisation/window.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/screens/customisation/styling.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

void Reward_Window::ApplyPropertyChanges() {
    const auto* const option = textures_ ? textures_->TryFind(textureKey) : nullptr;
    if (!option) return;
    const Texture* const logo = option->data.LoadTextureOption(*this, "window");
    const auto place = [logo](Vec3 pane) { return Vec4{pane.x, pane.y, logo ? pane.z : 0, 0}; };
    Style(Get<MeshRenderer>(), {{"_MainTex", logo}, {"_SideLogo", place(sideLogo_)}, {"_RearLogo", place(rearLogo_)}});
}

void Reward_Window::FocusCamera() {
    const Vec3 pane = sideLogo_.z > 0 ? sideLogo_ : rearLogo_;
    Transform& glass = GetTransform();
    const float yaw = sideLogo_.z == 0   ? -90
                      : rearLogo_.z == 0 ? 0
                                         : -35;  // with two logos, the camera looks from the corner, where both can be seen
    ChangeCameraMode(glass, {yaw, 15, 3.4f, 1, false, glass.PointToWorld({0, pane.y, pane.x}) - glass.Position()});
}

void Reward_Window::CreateRows(RowParent rows) {
    PresetProperty(*this, "Window Logo", "m_textureKey", textures_.Get(), rows,
                   {.onShowHidePopup = [this](bool shown) { shown ? FocusCamera() : ShowTruck({0, 10, 5.5f}); }});
}

void Reward_Window::Describe(Type<Reward_Window>& t) {
    using T = Reward_Window;
    t.Name("Reward_Window").Base<TruckReward>();
    t.Field("m_textures", &T::textures_);
    t.Field("m_sideLogo", &T::sideLogo_);
    t.Field("m_rearLogo", &T::rearLogo_);
    t.Field("m_textureKey", &T::textureKey).With(Saveable{"m_textureKey"});
}

}  // namespace game
