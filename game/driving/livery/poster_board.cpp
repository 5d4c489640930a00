#include "game/driving/livery/poster_board.h"

#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace game {

void ZOZizizaPosterBoard::OnAwake() {
    if (referenceImageRenderer_) originalImageScale_ = referenceImageRenderer_->GetTransform().LocalScale();
    if (referenceImageContainer_) referenceImageContainer_->SetActive(false);
    SetStyle({});  // shows translated text even if nobody sets a style, since the scene's own text is English
}

void ZOZizizaPosterBoard::SetTruckName(std::string_view name) {
    if (truckNameText_)
        truckNameText_->Set(name.empty() ? Language::GetTranslation({"enter_truck_name", noNamePlaceholder_})
                                         : InCapitals(name));
}
void ZOZizizaPosterBoard::SetStyle(std::string_view style) {
    if (!styleText_) return;
    styleText_->Set(style.empty() ? Language::GetTranslation({"random_style", noStylePlaceholder_}) : std::string(style));
}

void ZOZizizaPosterBoard::SetReferenceImage(const Texture* picture) {
    if (referenceImageRenderer_) {
        Values own = referenceImageRenderer_->Overrides();
        own.Set(Property{"_MainTex"}, picture ? picture : &Texture::Black());
        referenceImageRenderer_->SetOverrides(own);
        if (picture) {  // the whole picture, as large as the board has room for
            const float aspect = float(picture->Width()) / float(picture->Height());
            const Vec3 room = originalImageScale_;
            const bool isWide = aspect > room.x / room.y;
            referenceImageRenderer_->GetTransform().SetLocalScale(isWide ? Vec3{room.x, room.x / aspect, room.z}
                                                                         : Vec3{room.y * aspect, room.y, room.z});
        }
    }
    if (referenceImageContainer_) referenceImageContainer_->SetActive(picture);
}

void ZOZizizaPosterBoard::Clear() {
    SetTruckName({});
    SetStyle({});
    ClearReferenceImage();
}

void ZOZizizaPosterBoard::Describe(Type<ZOZizizaPosterBoard>& t) {
    using T = ZOZizizaPosterBoard;
    t.Name("ZOZizizaPosterBoard").Base<Behaviour>();
    t.Field("truckNameText", &T::truckNameText_);
    t.Field("styleText", &T::styleText_);
    t.Field("referenceImageRenderer", &T::referenceImageRenderer_);
    t.Field("referenceImageContainer", &T::referenceImageContainer_);
    t.Field("noStylePlaceholder", &T::noStylePlaceholder_);
    t.Field("noNamePlaceholder", &T::noNamePlaceholder_);
    t.Method("SetTruckName", &T::SetTruckName).Takes({"name"});
    t.Method("SetStyle", &T::SetStyle).Takes({"style"});
    t.Method("Clear", &T::Clear);
}

}  // namespace game
