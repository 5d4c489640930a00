#pragma once

#include <string>
#include <vector>

#include "engine/render/compute.h"
#include "engine/render/device/draw.h"
#include "engine/render/inside.h"
#include "engine/render/shading/shader_text.h"

namespace engine {

struct ComputeShader::Impl {
    struct Bound {
        Property property;
        Ref<Texture> texture{};
        std::shared_ptr<const device::Buffer> buffer{};
    };
    struct Kernel {
        device::Program program;
        int32_t triedIn = 0;  // the value of device::run when it was last compiled
        std::vector<Bound> bound;
    };

    ShaderFile file;
    ShaderLayout layout;
    Values values;
    std::vector<Kernel> kernels;

    Bound& BoundTo(int kernel, Property);
};

// The content of a file, for the loader. Throws an Error that names the line.
void FillCompute(ComputeShader&, std::string text);

}  // namespace engine
