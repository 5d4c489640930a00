#pragma once

namespace game {
class CarController;
struct TruckAsset;
}  // namespace game

namespace game::Generator {

// Gives a bare chassis that somebody else has made its body. The asset must outlive it. Throws when there is no such body.
void FitBody(CarController&, const TruckAsset&);

}  // namespace game::Generator
