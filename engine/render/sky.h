#pragma once

namespace engine {

class Material;
struct ViewBlock;

void PaintSky(const Material&);  // behind all that the active target shows

// The sky as glossy things reflect it: a small picture of all directions, drawn anew when the sky has changed.
void UseReflections(ViewBlock&);
void ForgetReflections();

}  // namespace engine
