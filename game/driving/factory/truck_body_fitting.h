#pragma once

namespace game {
class TruckRoot;
struct TruckAsset;
}  // namespace game

namespace game::Generator {

// Adds a body to a chassis that exists already. The asset must outlive it. Throws if there is no such body.
void FitBody(TruckRoot&, const TruckAsset&);

}  // namespace game::Generator
