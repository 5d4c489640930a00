#pragma once

#include <array>

#include "engine/render/image.h"
#include "engine/scene/mesh.h"

namespace game::make {

// The parts of a truck's body that can be painted alone. Each has a number, which is the opacity of its texels; 0 lies
// between them.
struct PanelName {
    int id;
    const char* name;
};
inline constexpr std::array<PanelName, 7> kPanels{
    {{30, "Hood"}, {60, "Roof"}, {90, "Left side"}, {120, "Right side"}, {150, "Front"}, {180, "Tail"}, {210, "Deck"}}};

// A picture that names the panels of a truck's shell, laid out like its paint. For any thread.
engine::Image PanelLabels(const engine::MeshData& shell, int size);

}  // namespace game::make
