#pragma once

#include "game/scripting/syntax/declarations.h"

namespace game {

// The fields of the classes of a text that are neither static, read-only nor constant. None if the text does not parse.
class DeclaredFields {
public:
    struct Field {
        const scripting::VariableDeclarator& declarator;
        std::string typeName;
        bool isPublic;
        // Where the initial value begins and ends in the text, up to a comma or semicolon. Equal if there is none
        std::size_t equalsAt, endAt;
    };

    explicit DeclaredFields(std::string_view source);

    const std::u16string text;
    std::vector<Field> all;

private:
    scripting::SyntaxArena arena_;
};

}  // namespace game
