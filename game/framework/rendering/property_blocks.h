#pragma once

#include <memory>

#include "engine/render/renderer.h"
#include "engine/render/values.h"
#include "game/framework/names.h"

// Changes what one renderer overrides of its materials, without a new material and, once warm, without the heap:
//     MaterialPropertyBlockPool::Get(renderer)->Set(kTint, colour);
namespace VYRFramework::MaterialPropertyBlockPool {

// The overrides as they are. They go back to the renderer when this ends, if it still exists then.
class Scope {
public:
    Scope(engine::Renderer* target, int slot);
    Scope(const Scope&) = delete;
    ~Scope();

    engine::Values& operator*() const { return *m_block; }
    engine::Values* operator->() const { return m_block.get(); }

private:
    engine::Ref<engine::Renderer> m_target;
    int m_index;
    std::unique_ptr<engine::Values> m_block;
};

inline Scope Get(engine::Renderer* target, int slot = engine::Renderer::kAll) { return {target, slot}; }

// False: there was no texture, and the other one was set.
bool SetTextureOrDefault(engine::Values& block, engine::Property, const engine::Texture* texture,
                         const engine::Texture* ifNull);

}  // namespace VYRFramework::MaterialPropertyBlockPool
