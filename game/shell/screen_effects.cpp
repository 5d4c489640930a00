#include "game/shell/screen_effects.h"

#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/render_texture.h"
#include "engine/render/shader.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

void PostProcessBlit::OnAwake() {
    if (shader) material = &Material::Create(*shader);
}
void PostProcessBlit::OnImage(const RenderTexture& from, RenderTexture& to) { Graphics::Copy(from, &to, material.Get()); }
void PostProcessBlit::OnDestroy() { Destroy(material.Get()); }

void PostProcessBlit::Describe(Type<PostProcessBlit>& t) {
    t.Name("PostProcessBlit").Base<Behaviour>();
    t.Field("shader", &PostProcessBlit::shader);
}

}  // namespace game
