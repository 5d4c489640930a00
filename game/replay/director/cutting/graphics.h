#pragma once

#include "game/replay/director/cutting/direction.h"

// Which graphics a broadcast shows, and when. How they look is the overlay layer's business.
namespace game::directing {

void AddOverlays(Direction&);
void MoveInsetsOffTheTruck(Direction&);  // call it when the shots are final
void ShareBottomBand(ReplayEdit&);       // a lower third ends where the next begins

ReplayOverlay NewOverlay(ReplayOverlayKind, std::string layout, float start, float end, Vec2 position, int layer);
ReplayOverlay DriverCard(float start, float end, int truck);
bool IsEndGraphic(const ReplayOverlay&);  // the standings, or the score

}  // namespace game::directing
