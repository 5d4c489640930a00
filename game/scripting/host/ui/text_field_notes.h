#pragma once

#include "engine/ui/doc/basics.h"

namespace game {

namespace doc = engine::ui::doc;

// Says beside each text field of a script that the game itself isn't asking. A stranger's mode can look like one of the game's
// own windows, and in a match its host reads what is typed. The notes lie above all that scripts show, on a layer that their
// styles and their code don't reach. Where nobody may type, they say why.
class TextFieldNotes {
public:
    TextFieldNotes();
    TextFieldNotes(const TextFieldNotes&) = delete;
    ~TextFieldNotes() { layer_->Remove(); }

    void Update(const doc::Element& scripts);  // call it each frame. `scripts` holds everything that scripts show

private:
    void NoteFieldsIn(const doc::Element&);
    void NoteBeside(const engine::Rect& field, const engine::Rect& screen);

    const doc::Ptr<doc::Element> layer_;
    std::vector<doc::Ptr<doc::Label>> notes_;
    std::size_t used_ = 0;
    bool forbids_ = false;
};

}  // namespace game
