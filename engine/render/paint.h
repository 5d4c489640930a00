#pragma once

#include <optional>
#include <span>

#include "engine/render/device/draw.h"
#include "engine/render/mesh_buffers.h"
#include "engine/render/shading/shader_text.h"

namespace engine {

class Material;
class Mesh;
class Shader;
class Values;

// One draw with one pass of a material, whoever has asked for it.
struct PaintJob {
    const Material& material;
    const Shader& shader;                    // the material's shader, or the camera's replacement for it
    std::span<const Values* const> first{};  // sets of values that win over the material's; nullptr is allowed
    Variant variant{};                       // keywords are found
    bool mirrored = false;

    const Mesh* mesh = nullptr;
    int part = 0;
    Coarseness coarseness{};
    std::optional<Mat4> only{};  // the triangles that may touch a box: this turns it into one from -1 to 1

    const VertexLayout* layout = nullptr;  // if set, it draws these corners and indices instead of a mesh
    device::Place corners{}, indices{};
    bool lines = false;

    device::Place instances{};
    int count = 1;

    void Run() const;

private:
    uint32_t SwitchedOn() const;  // keywords that properties turn on
    device::PassState State() const;
    void UseValues() const;
    void UseTextures() const;
};

// Instances of one draw: their place, and the values that a shader has for each.
class InstanceWriter {
public:
    InstanceWriter(const Shader&, int count);
    void Write(int number, const device::Instance&, std::span<const Values* const> sets, int inLists = 0);
    device::Place Put() const;

private:
    const Shader& shader_;
    std::size_t stride_;
    Bytes& bytes_;
};

}  // namespace engine
