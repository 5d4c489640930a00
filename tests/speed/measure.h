#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/app/application.h"
#include "engine/core/loop.h"

namespace game::speed {

double Cpu();   // processor time of this process and all its threads, in seconds
double Wall();  // real time in seconds
double Median(int runs, const std::function<double()>& measure);

// Prints one line of the table: the measured value, and the value that we aim for.
void Say(std::string_view work, double today, double wanted, std::string_view unit);

// A game without a window, whose frames are stepped by hand. One for each process.
class Game {
public:
    explicit Game(bool pictures);
    ~Game();

    static void Frame(double step = 1 / 60.0) { engine::Loop::Step(step); }
    static void Run(double seconds, double step = 1 / 60.0) {
        for (double t = 0; t < seconds; t += step) Frame(step);
    }

private:
    std::string folder_;
};

// The measurements, by the names that tools/speed takes.
void Race();
void Replay();
void Picture();
void Props();
void Heaps();
void Arenas();
void Scripts();
void Watch();

// The same race from a slightly different start. Which parts break is random, and makes a drive up to a third more expensive
// than another.
void Drive(int number);

// Prints the lines for tools/cameras, beginning from one of its places.
void ShowHowCamerasFare(const std::string& place, double seconds, int runs);

}  // namespace game::speed
