#include "game/screens/designer/reference_image.h"

#include "engine/render/texture.h"

using namespace engine;

namespace game {

void ReferenceImage::Set(Bytes jpeg, bool isUvComposite) {
    Clear();
    jpeg_ = std::move(jpeg);
    isUvComposite_ = isUvComposite;
    Texture& preview = Texture::Create("livery_reference_preview", 2, 2);
    preview.Load(jpeg_);
    preview.Upload(true);
    preview_ = &preview;
}

void ReferenceImage::Clear() {
    jpeg_.clear();
    isUvComposite_ = false;
    Destroy(preview_.Get());
    preview_ = nullptr;
}

}  // namespace game
