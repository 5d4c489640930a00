#include "game/framework/rendering/property_blocks.h"

#include <vector>

using namespace engine;

namespace game::MaterialPropertyBlockPool {

static std::vector<std::unique_ptr<Values>> idle;

Scope::Scope(Renderer* target, int slot) : target_(target), index_(slot) {
    if (idle.empty()) idle.push_back(std::make_unique<Values>());
    block_ = std::move(idle.back());
    idle.pop_back();
    if (target_) block_->Take(target_->Overrides(slot));
}

Scope::~Scope() {
    if (target_) target_->SetOverrides(*block_, index_);
    block_->Clear();
    idle.push_back(std::move(block_));
}

bool SetTextureOrDefault(Values& block, Property property, const Texture* texture, const Texture* ifNull) {
    block.Set(property, texture ? texture : ifNull);
    return texture;
}

}  // namespace game::MaterialPropertyBlockPool
