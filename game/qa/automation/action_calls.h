#pragma once

#include <array>
#include <string_view>

#include "engine/types/type.h"

// How the scripts of tests call the actions of actions.cpp: as methods of ActionExecutor. The compiler refuses an action that no
// script can call, and a call of one that doesn't exist.
namespace game {

// What scripts give for a parameter, and how it gets into the request for the action
enum class Takes {
    Target,  // a Search, or a text that describes one: see SearchOf
    Number,
    Whole,
    Flag,
    Text,
    Any,     // null: it is left out
    Keys,    // a list of names
    Share,   // a place, in shares of the screen
    Pixels,  // a place or a way in pixels
    Across,
    Up,     // each one half of a place
    World,  // a place in the world
    Way,
    Button,
    Stop  // enumerations
};

struct ActionParameter {
    std::string_view word;  // how the calls below name it
    const char* name;       // how scripts see it
    Takes takes;
    std::string_view key;  // in the request. "a.b": within another object; "": what the action is done to
};

inline constexpr ActionParameter kActionParameters[] = {
    {"search", "search", Takes::Target, ""},
    {"filter", "filter", Takes::Target, ""},
    {"list", "scrollViewSearch", Takes::Target, ""},
    {"item", "targetSearch", Takes::Target, "target"},
    {"fromSearch", "fromSearch", Takes::Target, "from"},
    {"toSearch", "toSearch", Takes::Target, "to"},

    {"share", "normalizedPosition", Takes::Share, "at"},
    {"pixels", "screenPosition", Takes::Pixels, "at"},
    {"position", "position", Takes::Pixels, "at"},
    {"xPercent", "xPercent", Takes::Across, "at"},
    {"yPercent", "yPercent", Takes::Up, "at"},
    {"start", "startPosition", Takes::Pixels, "from.at"},
    {"end", "endPosition", Takes::Pixels, "to.at"},
    {"offset", "direction", Takes::Pixels, "direction"},
    {"world", "worldPosition", Takes::World, "position"},

    {"way", "direction", Takes::Way, "direction"},
    {"wayText", "direction", Takes::Text, "direction"},
    {"button", "button", Takes::Button, "button"},
    {"distance", "distance", Takes::Number, "distance"},
    {"spacing", "fingerSpacing", Takes::Number, "fingerSpacing"},
    {"fingers", "fingerDistance", Takes::Number, "fingerDistance"},
    {"scale", "scale", Takes::Number, "scale"},
    {"degrees", "degrees", Takes::Number, "degrees"},
    {"delta", "delta", Takes::Number, "delta"},
    {"amount", "amount", Takes::Number, "amount"},
    {"duration", "duration", Takes::Number, "duration"},
    {"holdTime", "holdTime", Takes::Number, "holdTime"},

    {"keyName", "keyName", Takes::Text, "key"},
    {"keyNames", "keyNames", Takes::Keys, "keys"},
    {"keys", "text", Takes::Text, "text"},
    {"text", "text", Takes::Text, "value"},
    {"clear", "clearFirst", Takes::Flag, "clear"},
    {"enter", "pressEnter", Takes::Flag, "enter"},

    {"value", "normalizedValue", Takes::Number, "value"},
    {"fromValue", "fromValue", Takes::Number, "from"},
    {"toValue", "toValue", Takes::Number, "value"},
    {"option", "option", Takes::Any, "option"},
    {"attempts", "maxScrollAttempts", Takes::Whole, "attempts"},

    {"index", "index", Takes::Whole, "index"},
    {"searchTime", "searchTime", Takes::Number, "searchTime"},
    {"needed", "throwIfMissing", Takes::Flag, "throwIfMissing"},
    {"receivers", "requireReceivers", Takes::Flag, "requireReceivers"},
    {"children", "includeChildren", Takes::Flag, "includeChildren"},

    {"seconds", "seconds", Takes::Number, "seconds"},
    {"patience", "timeout", Takes::Number, "seconds"},
    {"timeout", "timeout", Takes::Number, "timeout"},
    {"expected", "expectedText", Takes::Text, "expected"},
    {"minFps", "minFps", Takes::Number, "minFps"},
    {"frames", "stableFrames", Takes::Whole, "stableFrames"},
    {"fps", "averageFps", Takes::Whole, "fps"},
    {"sample", "sampleDuration", Takes::Number, "sampleDuration"},
    {"goal", "untilGoal", Takes::Any, "goal"},
    {"untilScene", "untilSceneChange", Takes::Flag, "untilSceneChange"},
    {"depth", "maxDepth", Takes::Whole, "maxDepth"},
    {"file", "filename", Takes::Text, "file"},

    {"stop", "stopCondition", Takes::Stop, "mode"},
    {"much", "value", Takes::Number, "value"},
    {"count", "actionCount", Takes::Whole, "count"},
    {"seed", "seed", Takes::Any, "seed"},
    {"delay", "delayBetweenActions", Takes::Number, "delay"},
    {"back", "tryBackOnStuck", Takes::Flag, "tryBack"},
};

struct ActionCall {
    engine::Literal method;
    std::string_view action, parameters;  // those with "=" may be left out
    std::string_view mode{};              // what the request says as "mode"
};

inline constexpr ActionCall kActionCalls[] = {
    {"Click", "click", "search, searchTime=-1, index=0"},
    {"ClickAt", "click", "share, receivers=false"},
    {"DoubleClick", "doubleclick", "search, searchTime=-1, index=0"},
    {"DoubleClickAt", "doubleclick", "pixels, receivers=false"},
    {"TripleClick", "tripleclick", "search, searchTime=-1, index=0"},
    {"TripleClickAt", "tripleclick", "pixels, receivers=false"},
    {"Hold", "hold", "search, seconds, searchTime=-1, index=0"},
    {"HoldAt", "hold", "pixels, seconds, receivers=false"},
    {"Drag", "drag", "search, offset, duration=0.15, searchTime=-1, index=0, holdTime=0.05, button=left"},
    {"Drag", "drag", "offset, duration=0.15, holdTime=0.05, receivers=false"},
    {"DragTo", "drag", "fromSearch, toSearch, duration=0.15, searchTime=-1, holdTime=0.05, button=left"},
    {"DragFromTo", "drag", "start, end, duration=0.15, holdTime=0.05, button=left, receivers=false"},

    {"Swipe", "swipe", "way, distance=0.2, duration=0.15"},
    {"Swipe", "swipe", "search, way, distance=0.2, duration=0.15, needed=true, searchTime=10"},
    {"SwipeAt", "swipe", "xPercent, yPercent, way, distance=0.2, duration=0.15"},
    {"TwoFingerSwipe", "twofingerswipe", "way, distance=0.2, duration=0.15, spacing=0.03"},
    {"TwoFingerSwipe", "twofingerswipe",
     "search, wayText, distance=0.2, duration=0.15, spacing=0.03, needed=true, searchTime=10"},
    {"TwoFingerSwipeAt", "twofingerswipe", "position, wayText, distance=0.2, duration=0.15, spacing=0.03"},
    {"TwoFingerSwipeAt", "twofingerswipe", "xPercent, yPercent, way, distance=0.2, duration=0.15, spacing=0.03"},
    {"Pinch", "pinch", "scale, duration=0.15"},
    {"Pinch", "pinch", "search, scale, duration=0.15, needed=true, searchTime=10"},
    {"PinchAt", "pinch", "position, scale, duration=0.15"},
    {"PinchAt", "pinch", "xPercent, yPercent, scale, duration=0.15"},
    {"Rotate", "rotate", "degrees, duration=0.15, fingers=0.05"},
    {"Rotate", "rotate", "search, degrees, duration=0.15, fingers=0.05, needed=true, searchTime=10"},
    {"RotateAt", "rotate", "position, degrees, duration=0.15, fingers=0.05"},
    {"RotateAt", "rotate", "xPercent, yPercent, degrees, duration=0.15, fingers=0.05"},

    {"PressKey", "key", "keyName"},
    {"PressKeys", "keys", "keys"},
    {"HoldKey", "holdkey", "keyName, duration"},
    {"HoldKeys", "holdkeys", "duration, keyNames"},
    {"TypeText", "typetext", "text"},
    {"Type", "type", "search, text, clear=true, enter=false, searchTime=-1, index=0"},
    {"TextInput", "textinput", "search, text, searchTime=10, enter=false"},

    {"Scroll", "scroll", "search, delta, searchTime=-1, index=0"},
    {"Scroll", "scroll", "search, wayText, amount=0.3, searchTime=-1, index=0"},
    {"ScrollAt", "scroll", "position, delta"},
    {"ScrollTo", "scrollto", "list, item, attempts=20, needed=true, searchTime=-1"},
    {"ScrollToAndClick", "scrolltoandclick", "list, item, attempts=20, needed=true, searchTime=5"},
    {"SetSlider", "slider", "search, value, searchTime=-1"},
    {"ClickSlider", "clickslider", "search, value, searchTime=-1"},
    {"DragSlider", "slider", "search, fromValue, toValue, duration=0.15, searchTime=-1, holdTime=0.05"},
    {"SetScrollbar", "scrollbar", "search, value, searchTime=-1"},
    {"ClickDropdown", "dropdown", "search, option, searchTime=-1"},

    {"RandomClick", "randomclick", "filter=null"},
    {"AutoExplore", "autoexplore", "stop, much, seed=null, delay=0.5, back=false"},
    {"AutoExploreForSeconds", "autoexplore", "seconds, seed=null, delay=0.5", "time"},
    {"AutoExploreForActions", "autoexplore", "count, seed=null, delay=0.5", "actions"},
    {"AutoExploreUntilDeadEnd", "autoexplore", "seed=null, delay=0.5, back=false", "deadend"},

    {"Wait", "wait", "seconds=1"},
    {"WaitFor", "waitfor", "search, patience=10"},
    {"WaitFor", "waitfor", "search, expected, patience=10"},
    {"WaitForNot", "waitfornot", "search, patience=10"},
    {"WaitForStableFrameRate", "waitfps", "minFps=20, frames=5, timeout=10"},
    {"WaitFramerate", "waitframerate", "fps, sample=2, timeout=60"},
    {"SceneChange", "scenechange", "seconds=30"},
    {"FastForward", "fastforward", "scale=4, goal=, untilScene=true, seconds=120"},

    {"Disable", "disable", "search, searchTime=-1"},
    {"Enable", "enable", "search, searchTime=-1"},
    {"Freeze", "freeze", "search, children=true, searchTime=-1"},
    {"Teleport", "teleport", "search, world, searchTime=-1"},
    {"NoClip", "noclip", "search, children=true, searchTime=-1"},
    {"Clip", "clip", "search, children=true, searchTime=-1"},
    {"Snapshot", "snapshot", "depth=-1"},
    {"Screenshot", "screenshot", "file="},
};

}  // namespace game
