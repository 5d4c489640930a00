#pragma once

#include "engine/render/render_texture.h"

namespace game {

// A picture that is kept from frame to frame, and made anew when another one is wanted.
class OwnedTexture {
public:
    explicit OwnedTexture(const char* name) : name_(name) {}
    OwnedTexture(const OwnedTexture&) = delete;
    ~OwnedTexture() { Release(); }

    engine::RenderTexture* Get() const { return texture_.Get(); }  // nullptr: there is none now

    engine::RenderTexture& As(const engine::TargetLook& look) {
        if (texture_ && look == look_) return *texture_;
        Release();
        texture_ = &engine::RenderTexture::Create(name_, look_ = look);
        texture_->SetWrapping(engine::Wrap::Clamp);
        return *texture_;
    }

    void Release() { Destroy(std::exchange(texture_, nullptr).Get()); }

private:
    const char* name_;
    engine::TargetLook look_;
    engine::Ref<engine::RenderTexture> texture_;
};

}  // namespace game
