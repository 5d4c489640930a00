#pragma once

#include <string>
#include <vector>

#include "engine/core/path.h"
#include "engine/core/task.h"

namespace engine {

// Plays a tour while frames go on: a text with a step a line, which the areas know how to do (see TourStep). "//" begins a
// remark, and a text with spaces stands in quotes; \" in it is one, and \\ a backslash. Gives false when a step has failed; the
// log says which, and a picture shows where.
Task<bool> PlayTour(Path file, Path pictures);
// So long a tour goes on after its last step: that may have led to a place where a rule for all tours is broken (see TourRule).
constexpr double kTourLooksOn = 2.5;  // seconds

// Plays one line of the tour. Returns why it failed, or an empty text.
Task<std::string> PlayStep(std::string line, Path pictures);

// Why a line cannot be played, without playing it; empty: there is such a step.
std::string ProblemIn(const std::string& line);

// Where a step leaves a file that a line names: beside the tour's pictures, whatever folder it names.
Path BesidePictures(const std::string& name);

std::vector<std::string> WordsIn(const std::string& line);  // throws ArgumentError where a quote is missing

// Whether the tour's first step loads a scene, so that the program needn't load its usual one. Tours for several players
// always do.
bool TourBringsItsScene(const Path& file);

}  // namespace engine
