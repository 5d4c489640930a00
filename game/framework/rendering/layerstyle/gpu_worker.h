#pragma once

#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/render/compute.h"
#include "engine/render/render_texture.h"
#include "game/framework/rendering/layerstyle/options.h"

namespace game {

// Makes the masks of a layer style's effects from one shape, with the kernels of "LayerStyleCompute". A mask is as large as
// the shape, and holds its strength as red. `factor` turns the sizes of the options into its pixels.
class GPUWorker {
public:
    explicit GPUWorker(engine::Texture& shape);

    engine::Temporary CloseShadow(const CloseShadowOptions&, float factor);
    engine::Temporary Stroke(const StrokeOptions&, float factor);
    engine::Temporary OuterGlow(const OuterGlowOptions&, float factor);
    engine::Temporary InnerGlow(const InnerGlowOptions&, float factor);
    engine::Temporary InnerShadow(const InnerShadowOptions&, float factor);
    // returns the light and the shadow
    std::pair<engine::Temporary, engine::Temporary> Bevel(const BevelOptions&, float factor);
    engine::Temporary NormalisedDepth();  // 0 at the edge, 1 where it is furthest inside

    // Pixels to the shape's edge, below 0 inside. Each kind is worked out once.
    enum class Edge { Exact, Smooth };  // Exact: where the opacity is one half. Smooth: between the pixels, by their opacity
    engine::Buffer& Distances(Edge);

    static std::vector<float> CreateGaussBlurKernel(float sigma, int radius);  // 2 * radius + 1 weights, together 1

    // Prepares one run of a kernel. Values stay for all later runs, of any kernel. What is bound counts for this run alone.
    struct Kernel {
        Kernel& Set(std::string_view name, engine::ShaderValue);
        Kernel& Bind(std::string_view name, engine::Texture&);
        Kernel& Bind(std::string_view name, engine::Buffer&);
        void Run(int x, int y);  // x and y: numbers of work groups
        void OverPixels();

        GPUWorker& worker;
        int number;
    };
    Kernel Pass(std::string_view name);

private:
    engine::Temporary NewMask() const;
    engine::Buffer NewField() const;
    engine::Temporary FromDistances(std::string_view kernel, float reach, float spread, bool inside);
    engine::Temporary SoftEdge(std::string_view kernel, int size, float spread, bool fromOuter);
    engine::Temporary BoxBlur(engine::Texture&, std::string_view firstKernel, float radius, float spread);
    engine::Buffer BoxBlur(engine::Buffer, float radius, float spread);
    engine::Buffer GaussBlur(engine::Buffer, float sigma);

    engine::Texture& shape_;
    engine::ComputeShader& eShader_;
    const int width_, height_;
    std::optional<engine::Buffer> distances_[2];
};

}  // namespace game
