#pragma once

#include <string>
#include <vector>

namespace engine::ui {

// What a player would call a mistake in the layout of the documents on the screen, a line each:
//     cut "START AN EVENT" in /map-side/start-event-btn/      shown as "START…", too little to know what it says
//     tiny "Bob's world" in /card/name/                       in letters of two thirds of their size or less
//     no room for "OPTIONS" in /menu/options/
//     covered "one" on "another"                              texts that lie on each other
//     under "BACK" in /page/back/: /page/list/row/            controls that do
//     outside "TEST DRIVE" in /editor/test-drive/             of the window
//     repeated picture in /card/logo/                         or cropped, by more than a quarter
// Some are meant so: a tool that uses this compares, and somebody looks.
std::vector<std::string> FindLayoutFaults();

}  // namespace engine::ui
