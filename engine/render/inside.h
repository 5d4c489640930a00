#pragma once

namespace engine {

// The way for the renderer's own files to what lies behind its public classes. Each Impl stands in a header of its own.
struct Inside {
    static auto& Of(const auto& object) { return *object.impl_; }
    static void Collect(auto& renderer, const auto& view, auto& list) { renderer.Collect(view, list); }
    static bool BoxIsOld(const auto& renderer) { return renderer.BoxIsOld(); }
    static bool MovesAlone(const auto& renderer) { return renderer.MovesAlone(); }
    static const auto& ValuesOf(const auto& material) { return material.values_; }
};

}  // namespace engine
