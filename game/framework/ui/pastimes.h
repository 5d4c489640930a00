#pragma once

#include "engine/core/event.h"

namespace game {

class UXMLDialog;

// Dialogs that players open to pass the time, such as the options. When their run begins, these close, and with them whatever was
// opened from there.
namespace Pastimes {

void Add(UXMLDialog&);  // call it in OnWired
void Close();
inline constinit engine::Event<> onClose;  // for what is no dialog

}  // namespace Pastimes
}  // namespace game
