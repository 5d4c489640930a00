#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/mesh.h"

// For developers: what the loaded scenes draw with, and how much memory that takes. Pointers are good for the frame.
namespace game {

struct TextureDetails {
    engine::Texture* texture;
    int64_t memSizeKB;
    std::vector<engine::Material*> foundInMaterials{};
};

struct MaterialDetails {
    engine::Material* material;
    std::vector<engine::Renderer*> foundInRenderers{};  // contains a renderer once for each slot
};

struct MeshDetails {
    engine::Mesh* mesh;
    std::vector<engine::MeshFilter*> foundInMeshFilters{};
};

namespace ResourceChecker {

int64_t CalculateTextureSizeBytes(const engine::Texture&);  // with mipmaps; 0 for a render texture

struct Resources {
    std::vector<TextureDetails> textures;  // the largest first, like the meshes
    std::vector<MaterialDetails> materials;
    std::vector<MeshDetails> meshes;
};
Resources CheckResources();

struct Reports {
    std::string textureReport, meshReport;  // comma-separated
};
Reports Report();

}  // namespace ResourceChecker

// Writes both reports beside the saved games, named after the scene, when Escape is pressed or three fingers touch the
// screen.
class ResourceCheckerReporter final : public engine::Behaviour {
public:
    static ResourceCheckerReporter& Create();

    void OnAwake() override;
    void OnUpdate() override;
    static void Describe(engine::Type<ResourceCheckerReporter>&);
};

// Logs what the renderer beside it draws with.
class DebugShaderIssues final : public engine::Behaviour {
public:
    void LogDiagnostics() const;

    void OnStart() override { LogDiagnostics(); }
    static void Describe(engine::Type<DebugShaderIssues>&);
};

}  // namespace game
