#include "game/framework/rendering/property_blocks.h"

#include <vector>

using namespace engine;

namespace VYRFramework::MaterialPropertyBlockPool {

static std::vector<std::unique_ptr<Values>> idle;

Scope::Scope(Renderer* target, int slot) : m_target(target), m_index(slot) {
    if (idle.empty()) idle.push_back(std::make_unique<Values>());
    m_block = std::move(idle.back());
    idle.pop_back();
    if (m_target) m_block->Take(m_target->Overrides(slot));
}

Scope::~Scope() {
    if (m_target) m_target->SetOverrides(*m_block, m_index);
    m_block->Clear();
    idle.push_back(std::move(m_block));
}

bool SetTextureOrDefault(Values& block, Property property, const Texture* texture, const Texture* ifNull) {
    block.Set(property, texture ? texture : ifNull);
    return texture;
}

}  // namespace VYRFramework::MaterialPropertyBlockPool
