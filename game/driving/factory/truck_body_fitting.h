#pragma once

namespace game {
class TruckRoot;
struct TruckAsset;
}  // namespace game

namespace game::Generator {

// Gives a bare chassis that somebody else has made its body. The asset must outlive it. Throws when there is no such body.
void FitBody(TruckRoot&, const TruckAsset&);

}  // namespace game::Generator
