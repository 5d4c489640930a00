#pragma once

namespace engine {
class Object;
class Transform;
}  // namespace engine

namespace game {

class CameraRotate;

// Name of a camera that circles the truck of an event's winner, for the players who lost.
inline constexpr const char* kWinnerCamera = "Winner";
CameraRotate& CreateWinnerCamera(engine::Object& owner, engine::Transform& truck);

}  // namespace game
