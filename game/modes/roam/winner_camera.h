#pragma once

namespace engine {
class Object;
class Transform;
}  // namespace engine

namespace game {

class CameraRotate;

// Circles the truck of an event's winner, for those who lost. The registry knows it by this name.
inline constexpr const char* kWinnerCamera = "Winner";
CameraRotate& CreateWinnerCamera(engine::Object& owner, engine::Transform& truck);

}  // namespace game
