#pragma once

namespace engine {

struct AppInfo;

// Starts all areas of the engine, each after those it needs. If one fails, those before it are stopped again.
void StartAreas(const AppInfo&);
void StopAreas();

}  // namespace engine
