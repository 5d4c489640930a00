#pragma once

#include "engine/core/list.h"
#include "engine/core/loop.h"

namespace engine {
struct FileKind;
}

// Called by ui::Start and ui::Stop. Each part joins the loop itself.
namespace engine::ui {

using Stages = List<Subscription>;

void StartPointers(Stages&);  // event_system.cpp
void StartTweens(Stages&);    // tween.cpp
void EndTweens();
void StartSurfaces(Stages&);   // surface.cpp
void StartDocuments(Stages&);  // doc/document.cpp
void EndDocuments();
void StartSprites(Stages&);  // sprite/kit.cpp
void EndSprites();
void StartCanvases(Stages&);     // canvas/canvas.cpp
void StartCanvasInput(Stages&);  // canvas/input_module.cpp
void StartGui(Stages&);          // gui/frame.cpp
void EndGui();
void StartTours();  // tour_steps.cpp
void EndBatches();  // batch.cpp
void EndLetters();  // letters.cpp

extern const FileKind kFontFile;                // font_file.cpp
extern const FileKind kSpriteFiles[4];          // sprite_file.cpp
extern const FileKind kMarkupFile, kSheetFile;  // doc/files.cpp

}  // namespace engine::ui
