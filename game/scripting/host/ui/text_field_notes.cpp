#include "game/scripting/host/ui/text_field_notes.h"

#include <algorithm>

#include "engine/ui/doc/document.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/localization/language.h"
#include "game/scripting/host/ui/input_guard.h"
#include "game/scripting/host/ui/surface.h"

namespace game {

using engine::Rect;

constexpr engine::Vec2 kSize{250, 56};  // in units of the panel, as in Theme.uss
constexpr float kGap = 8;

TextFieldNotes::TextFieldNotes() : layer_(MakeOverlay("text-field-notes")) { layer_->Class("script-ui"); }

void TextFieldNotes::Update(const doc::Element& scripts) {
    doc::Element& top = scripts.OnPanel()->Top();
    if (top.Children().empty() || top.Children().back() != layer_) top.Add(layer_);
    used_ = 0;
    if (std::exchange(forbids_, isTypingForbidden) != forbids_) layer_->Clear(), notes_.clear();
    NoteFieldsIn(scripts);
    for (std::size_t i = 0; i < notes_.size(); i++)
        notes_[i]->Inline().Display(i < used_ ? doc::Display::Flex : doc::Display::None);
}

// Fields that are transparent get a note, too: a picture of a field may lie in the same place.
void TextFieldNotes::NoteFieldsIn(const doc::Element& element) {
    if (element.Resolved().Display() == doc::Display::None) return;
    if (!dynamic_cast<const doc::TextField*>(&element) && !(forbids_ && IsTypedInto(element))) {
        for (const doc::Ptr<doc::Element>& part : element.Parts()) NoteFieldsIn(*part);
        return;
    }
    const Rect field = element.World(), screen = layer_->Layout();
    if ((forbids_ || element.Enabled()) && (field.Overlaps(screen) || element.Focused())) NoteBeside(field, screen);
}

// Puts a note to the right of the field if there is room, else below.
void TextFieldNotes::NoteBeside(const Rect& field, const Rect& screen) {
    if (used_ == notes_.size()) {
        const doc::Ptr<doc::Label> note = notes_.emplace_back(layer_->AddNew<doc::Label>());
        note->Class("text-field-note");
        note->picks = false;
        const LanguageKey asks("script_text_field_note", "This level is asking, not the game. Never type a password here.");
        const LanguageKey isOff("script_text_field_off", "Online chat is off here, so nobody can type in this field.");
        note->Set(Language::GetTranslation(forbids_ ? isOff : asks));
    }
    const engine::Vec2 room = engine::Vec2(screen.width, screen.height) - kSize;
    const bool fitsBeside = field.Max().x + kGap <= room.x;
    const float left = fitsBeside ? field.Max().x + kGap : field.x;
    const float top = fitsBeside ? field.Centre().y - kSize.y / 2 : field.Max().y + kGap;
    notes_[used_++]
        ->Inline()
        .Left(std::clamp(left, 0.f, std::max(room.x, 0.f)))
        .Top(std::clamp(top, 0.f, std::max(room.y, 0.f)));
}

}  // namespace game
