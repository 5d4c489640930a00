#include "game/driving/hud/labels.h"

#include <vector>

#include "engine/render/renderer.h"
#include "engine/types/value.h"
#include "engine/ui/sprite/part.h"
#include "game/framework/localization/composite_format.h"

using namespace engine;

namespace game {

std::string Grouped(int number) { return VYRFramework::FormatNumber(number, "#,###"); }

void SetMaterial(ui::sprite::Figure& figure, Material* material) {
    if (!material) return;
    Renderer& renderer = figure.Drawn();
    renderer.SetSharedMaterials(std::vector<Material*>(renderer.SharedMaterials().size(), material));
}

}  // namespace game
