#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace game {

using StyleChanges = std::vector<std::pair<std::string, std::string>>;  // "left" and "12px"

// A document that is changed as text, so that all else stays as its author wrote it. Elements are counted from 0 in the
// order in which they begin, as the bindings of ViewContent are. It must have no errors, or no text.
class MarkupText {
public:
    explicit MarkupText(std::string text) : text_(std::move(text)) { Read(); }

    int Count() const { return int(elements_.size()); }
    std::string Attribute(int element, std::string_view name) const;  // "": it has none
    void SetAttribute(int element, std::string_view name, std::string_view value);
    void SetStyle(int element, const StyleChanges&);  // changes parts of the element's inline style. "" removes one
    void Remove(int element);                         // removes the element with everything in it
    void Add(std::string_view markup);                // adds the markup at the end of the document
    void UseSheet(std::string_view file);             // adds the sheet, unless the document uses it already

    const std::string& Text() const { return text_; }

private:
    struct Tag {
        std::size_t begin, nameEnd;  // positions: of its "<", and after its name
        std::size_t end;             // after its ">"
        std::size_t close;           // after the closing tag
    };
    struct Value {
        std::size_t at;          // where the name begins
        std::size_t begin, end;  // between the quotes
    };
    void Read();
    std::optional<Value> Find(int element, std::string_view name) const;
    void OpenRoot();
    void Replace(std::size_t from, std::size_t to, std::string_view with);

    std::string text_;
    std::vector<Tag> elements_;
    std::vector<std::string> sheets_;
    std::size_t rootBegins_ = 0, rootEnds_ = 0;  // what the document holds. 0: it has no root
};

}  // namespace game
