#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/ui/doc/controls.h"
#include "game/editor/inspector/document/edit_history.h"

// The building blocks of all rows in documents. Their classes are defined in the sheet UI/Inspector/rows.
namespace game::DocumentRows {

std::string Translated(std::string_view key);

template <class T = doc::Element, class... A> T& AddPiece(doc::Element& parent, doc::Word cls, A&&... arguments) {
    T& piece = *parent.AddNew<T>(std::forward<A>(arguments)...);
    piece.Class(cls);
    return piece;
}

// A line with a label and room for a widget. It is named after its member.
struct Row {
    Row(doc::Element& parent, const BoundMember&, std::string_view label, bool isInline = false);

    // a tap anywhere on the row calls this, and the widget takes no pointers
    void ActivateFromRow(std::function<void()>) const;

    // calls `show` now, and when an edit has changed the value
    void Follow(std::function<void(const engine::Value&)> show) const;

    const BoundMember& bound;
    doc::Element& row;
    doc::Element& label;
    doc::Element& widgetHost;
};

void ApplyConditionalVisibility(doc::Element&, IInspectable&, const engine::Member&);

// Lies over the nearest element of the class "inspector-host". At most one is open; it closes with the element that opened it.
class Popup : public std::enable_shared_from_this<Popup> {
public:
    virtual ~Popup() = default;

    static doc::Element* FindPopupHost(doc::Element&);  // nullptr: there is none, and the log says so
    static void CloseWith(doc::Element& owner);         // call it once for each owner

    void Close(bool notify);
    virtual bool LetGo() { return false; }  // gives up the keys before the back key closes the popup. False: it had none

protected:
    // Another popup that is open has to be closed before.
    void Open(doc::Element& host, doc::Element& owner, doc::Ptr<doc::Element> overlay, std::function<void(bool)> onShowHide);
    virtual void OnClosing() = 0;

private:
    doc::Ptr<doc::Element> overlay_;
    doc::Element* owner_ = nullptr;
    std::function<void(bool)> onShowHide_;
};

}  // namespace game::DocumentRows
