#pragma once

#include <memory>

#include "engine/render/renderer.h"
#include "engine/render/values.h"

// Changes what one renderer overrides of its materials, without a new material and, once warm, without the heap:
//     MaterialPropertyBlockPool::Get(renderer)->Set(kTint, colour);
namespace game::MaterialPropertyBlockPool {

// Gives access to what the renderer overrides now. When this object is destroyed, the changed overrides are given to the
// renderer, if it still exists.
class Scope {
public:
    Scope(engine::Renderer* target, int slot);
    Scope(const Scope&) = delete;
    ~Scope();

    engine::Values& operator*() const { return *block_; }
    engine::Values* operator->() const { return block_.get(); }

private:
    engine::Ref<engine::Renderer> target_;
    int index_;
    std::unique_ptr<engine::Values> block_;
};

inline Scope Get(engine::Renderer* target, int slot = engine::Renderer::kAll) { return {target, slot}; }

// False: `texture` was nullptr, so it has set the default.
bool SetTextureOrDefault(engine::Values& block, engine::Property, const engine::Texture* texture,
                         const engine::Texture* ifNull);

}  // namespace game::MaterialPropertyBlockPool
