#include "content/make/paint/paint.h"

#include <utility>

namespace game::make {

static constinit const PaintKind* firstKind = nullptr;

PaintKind::PaintKind(std::string_view word, Reader read) : word_(word), read_(read), next_(std::exchange(firstKind, this)) {}

Paint PaintKind::Read(const Node& line) {
    for (const PaintKind* kind = firstKind; kind; kind = kind->next_)
        if (kind->word_ == line.word) return kind->read_(line);
    return {};
}

Colour ReadColour(const Node& line, std::size_t place, float gloss) {
    const std::string text = line.At<std::string>(place);
    const std::optional<Colour> colour = Colour::FromHex(text);
    if (!colour) line.Fail("\"" + text + "\" is no colour");
    return colour->WithAlpha(line.Get("gloss", gloss));
}

Colour ReadColour(const Node& line, std::string_view field, Colour otherwise) {
    const std::string* text = line.Find(field);
    if (!text) return otherwise;
    const std::optional<Colour> colour = Colour::FromHex(*text);
    if (!colour) line.Fail("\"" + *text + "\" is no colour");
    return colour->WithAlpha(otherwise.a);
}

}  // namespace game::make
