#pragma once

#include <string>

// Measures where the time of the main thread goes: the events of behaviours, class by class, and each ProfilerScope. It
// costs nothing while it is off.
// Frames of more than 100 ms become a step in reports, with the dearest methods; the last of them, and of those that took 2 MB
// of memory, are kept as hitches. Testers' games have it on from the start, unless their service says
// {"performance":{"enabled":false}}.
//     SnagwireMethodProfiler::SetCollecting(true);
//     ...
//     SnagwireMethodProfiler::SnapshotJson(true);
namespace game::SnagwireMethodProfiler {

void SetCollecting(bool);  // takes effect with the next frame
bool Collecting();

// The dearest first, 300 at most: {"collecting":true,"sites":212,"frames":600,"windowMs":10000,"methods":[{"name":"OnUpdate",
// "method":"CarController","src":"game/driving/vehicle/car_controller.cpp:120","count":600,"totalMs":31.2,"selfMs":12.5,
// "maxMs":0.4,"allocations":0}, ...],"hitches":[...]}. Reset begins a new window.
std::string SnapshotJson(bool reset);

}  // namespace game::SnagwireMethodProfiler
