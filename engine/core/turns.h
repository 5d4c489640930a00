#pragma once

#include <climits>

#include "engine/core/loop.h"

namespace engine {

// When something runs within a frame. In a stage, lower places come first, and equal ones in the order in which they joined.
struct Turn {
    Stage stage;
    int place;
};

namespace Loop {
inline Subscription Add(Turn turn, std::function<void()> function) {
    return Add(turn.stage, turn.place, std::move(function));
}
}  // namespace Loop

// The order of everything that happens in a frame, from top to bottom. Code that doesn't care joins a stage at 0.
//
// A press of a key or button goes down this list, too. kInput reads the devices. After that, each turn can take the press from
// all later ones (Input::Consume): first the turns called kKeysOf..., then menus in kPointersAndMenus, and last the components
// in OnUpdate, where signing in and the dialogs come first.
namespace Turns {

// For code that measures how long a whole stage takes.
constexpr Turn FirstIn(Stage stage) { return {stage, INT_MIN}; }
constexpr Turn LastIn(Stage stage) { return {stage, INT_MAX}; }

inline constexpr Turn kOrphans{Stage::Begin, -1000};            // documents whose scene object was destroyed are closed
inline constexpr Turn kTruePoses{Stage::Begin, -400};           // bodies are put where the last physics step has left them
inline constexpr Turn kWindow{Stage::Begin, -300};              // reads the window's size
inline constexpr Turn kInput{Stage::Begin, -200};               // keys, mouse, fingers and controllers are read
inline constexpr Turn kKeysOfDialogs{Stage::Begin, -195};       // the focus goes to the dialog on top
inline constexpr Turn kKeysOfFields{Stage::Begin, -190};        // letters, while somebody writes
inline constexpr Turn kKeysOfGui{Stage::Begin, -189};           // all keys, while a sheet of ui::gui is open
inline constexpr Turn kKeysOfPadKeyboard{Stage::Begin, -180};   // the keyboard on the screen has the controller
inline constexpr Turn kKeysOfStickPointer{Stage::Begin, -170};  // a pointer moved by a stick has that stick
inline constexpr Turn kSoundReadings{Stage::Begin, -100};       // reads how far each sound has played
// What other threads have posted is run, and loaded assets are handed over
inline constexpr Turn kArrivals{Stage::Begin, 0};
inline constexpr Turn kRelayInside{Stage::Begin, 99};    // the relay of a session within this program
inline constexpr Turn kSessionHears{Stage::Begin, 100};  // reads what other players have sent
inline constexpr Turn kKeysNoted{Stage::Begin, 101};     // notes pressed keys for testers' reports

// None, one or several times a frame.
inline constexpr Turn kInputOfStep{Stage::Physics, -1000};
inline constexpr Turn kPilots{Stage::Physics, -999};  // tests and tours that drive in place of a player
inline constexpr Turn kOnPhysics{Stage::Physics, 0};  // OnPhysics of components
inline constexpr Turn kBodies{Stage::Physics, 100};   // physics moves all bodies
inline constexpr Turn kSamples{Stage::Physics, 1000};

inline constexpr Turn kShownPoses{Stage::Update, -100};       // bodies stand between the last two steps
inline constexpr Turn kSessionMoves{Stage::Update, -50};      // and those that other players drive
inline constexpr Turn kPointersAndMenus{Stage::Update, -20};  // clicks, and keys for what has the focus
inline constexpr Turn kTweens{Stage::Update, -10};
inline constexpr Turn kOnUpdate{Stage::Update, 0};  // OnUpdate of components
inline constexpr Turn kAnimations{Stage::Update, 50};
inline constexpr Turn kTesters{Stage::Update, 1000};  // testers' tools, which so see what the frame has changed

inline constexpr Turn kEdits{Stage::Late, -1};        // what the inspector has changed reaches the components
inline constexpr Turn kOnLateUpdate{Stage::Late, 0};  // OnLateUpdate of components
inline constexpr Turn kParticles{Stage::Late, 100};
inline constexpr Turn kSessionSays{Stage::Late, 200};
inline constexpr Turn kSound{Stage::Late, 900};

inline constexpr Turn kCloth{Stage::Layout, -100};
inline constexpr Turn kDocuments{Stage::Layout, 0};
inline constexpr Turn kDocumentTextures{Stage::Layout, 100};

inline constexpr Turn kCanvases{Stage::BeforeRender, 0};

inline constexpr Turn kCameras{Stage::Render, 0};
inline constexpr Turn kInterface{Stage::Render, 100};  // documents and canvases, over the cameras' pictures
inline constexpr Turn kGui{Stage::Render, 200};
inline constexpr Turn kPicture{Stage::Render, 900};  // goes to the window

inline constexpr Turn kTidying{Stage::End, 0};
inline constexpr Turn kTours{Stage::End, 1000};  // tours compare pictures, and wait for the clock

}  // namespace Turns

// Which component comes first among all others in OnPhysics, OnUpdate and OnLateUpdate, and in the OnStart of those that start
// together: its kOrder. Most have 0.
namespace Order {

// In OnUpdate: who hears of a press first.
inline constexpr int kSignIn = -1001;  // lies above the dialogs
inline constexpr int kDialogs = -1000;
inline constexpr int kKeysOnTop = -999;   // takes away what the dialog on top hasn't used
inline constexpr int kReplay = -100;      // early, so that all others see the replay's poses for this frame
inline constexpr int kGrips = -1;         // a press on them selects nothing behind them
inline constexpr int kAfterOthers = 1;    // shows what others have only now moved
inline constexpr int kTreeRows = 2;       // after the tree and its scroll view
inline constexpr int kRingPosition = 10;  // after the cameras
inline constexpr int kReplayCamera = 100;
inline constexpr int kReplayOverlay = 110;  // drawn for that camera
inline constexpr int kReplayMusic = 120;
inline constexpr int kRecorders = 1000;  // late, so that trucks have moved before they are recorded

}  // namespace Order
}  // namespace engine
