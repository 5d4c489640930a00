#include "game/screens/customisation/window.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/screens/customisation/styling.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

void Reward_Window::ApplyPropertyChanges() {
    const auto* const option = m_textures ? m_textures->TryFind(m_textureKey) : nullptr;
    if (!option) return;
    const Texture* const logo = option->Data.LoadTextureOption(*this, "window");
    const auto place = [logo](Vec3 pane) { return Vec4{pane.x, pane.y, logo ? pane.z : 0, 0}; };
    Style(Get<MeshRenderer>(), {{"_MainTex", logo}, {"_SideLogo", place(m_sideLogo)}, {"_RearLogo", place(m_rearLogo)}});
}

void Reward_Window::FocusCamera() {
    const Vec3 pane = m_sideLogo.z > 0 ? m_sideLogo : m_rearLogo;
    Transform& glass = GetTransform();
    const float yaw = m_sideLogo.z == 0 ? -90 : m_rearLogo.z == 0 ? 0 : -35;  // so that both are seen
    ChangeCameraMode(glass, {yaw, 15, 3.4f, 1, false, glass.PointToWorld({0, pane.y, pane.x}) - glass.Position()});
}

void Reward_Window::CreateRows(RowParent rows) {
    PresetProperty(*this, "Window Logo", "m_textureKey", m_textures.Get(), rows,
                   {.onShowHidePopup = [this](bool shown) { shown ? FocusCamera() : ShowTruck({0, 10, 5.5f}); }});
}

void Reward_Window::Describe(Type<Reward_Window>& t) {
    using T = Reward_Window;
    t.Name("Reward_Window").Base<TruckReward>();
    t.Field("m_textures", &T::m_textures);
    t.Field("m_sideLogo", &T::m_sideLogo);
    t.Field("m_rearLogo", &T::m_rearLogo);
    t.Field("m_textureKey", &T::m_textureKey).With(Saveable{"m_textureKey"});
}

}  // namespace game
