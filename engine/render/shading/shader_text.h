#pragma once

#include <string>

#include "engine/render/shading/shader_file.h"

namespace engine {

// Where the card finds the values of declared properties.
struct ShaderLayout {
    struct Value {
        Property property;
        ShaderKind kind;
        int offset;      // bytes, in the block or behind device::Instance
        Vec4 byDefault;  // a matrix has none
    };
    struct Picture {
        Property property;
        std::string byDefault;
        bool stored;  // see ReadsStored
    };

    std::vector<Value> block, own;  // `own`: those that each instance has for itself
    std::vector<Picture> textures;  // in the order of their texture units
    int blockSize = 0, ownSize = 0;

    ShaderLayout() = default;
    explicit ShaderLayout(std::span<const ShaderFile::Declared>);  // throws an Error if they are too many
};

// One variant of a shader, compiled for a pass with certain keywords.
struct Variant {
    uint8_t pass = 0;
    uint8_t shading = 2;
    uint8_t sunSamples = 0;
    bool lamps = false;
    bool onlyDepth = false;       // writes no colours, only depths, for shadows
    bool forReflections = false;  // draws the sky as glossy things reflect it
    bool thrown = false;          // a projector throws it onto what was drawn already
    uint32_t keywords = 0;        // a bit for each keyword of the shader that is on

    bool operator==(const Variant&) const = default;
};

// Textures declared as "stored" are read without converting their colours, which the code does afterwards.
bool ReadsStored(const Variant&);

struct ShaderText {
    std::string vertex, fragment;
};
ShaderText WriteShader(const ShaderFile&, const ShaderFile& globals, const Variant&);
// The textures and buffers that it writes are bound in the order in which the file declares them
std::string WriteKernel(const ShaderFile&, const ShaderFile::Kernel&);

}  // namespace engine
