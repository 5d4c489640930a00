#pragma once

#include "engine/core/bytes.h"
#include "engine/core/object.h"

namespace engine {
class Texture;
}

namespace game {

// The picture that a new design shall follow, small enough to be sent.
class ReferenceImage {
public:
    ReferenceImage() = default;
    ReferenceImage(const ReferenceImage&) = delete;
    ~ReferenceImage() { Clear(); }

    const engine::Bytes& Jpeg() const { return jpeg_; }  // empty: there is no picture
    bool Attached() const { return !jpeg_.empty(); }
    bool IsUvComposite() const { return isUvComposite_; }  // whether it is laid out like the truck's texture
    engine::Texture* Preview() const { return preview_.Get(); }

    void Set(engine::Bytes jpeg, bool isUvComposite);
    void Clear();

private:
    engine::Bytes jpeg_;
    bool isUvComposite_ = false;
    engine::Ref<engine::Texture> preview_;
};

}  // namespace game
