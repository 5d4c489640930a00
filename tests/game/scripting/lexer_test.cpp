#include "game/scripting/lexing/lexer.h"

#include <gtest/gtest.h>

namespace game::scripting {

TEST(ScriptLexer, CutsTextIntoTokens) {
    const std::pair<std::u16string_view, std::string_view> cases[] = {
        {u" // a\n/*/ open", ""},
        {u"x>>=1", "Identifier:x GreaterThan:> GreaterThanEquals:>= IntegerLiteral:1 "},
        {u"a?.5<<=?\?=",
         "Identifier:a QuestionDot:?. IntegerLiteral:5 LessThanLessThanEquals:<<= QuestionQuestionEquals:?\?= "},
        {u"0xfFlu 0b12 1uu", "IntegerLiteral:0xfFlu IntegerLiteral:0b1 IntegerLiteral:2 IntegerLiteral:1u Identifier:u "},
        {u"0.5e-3 2m 1.a", "FloatLiteral:0.5e-3 FloatLiteral:2m IntegerLiteral:1 Dot:. Identifier:a "},
        {u"Class not", "Identifier:Class NotKeyword:not "},
        {uR"($"{{ {f("}")} " '\'')", R"(InterpolatedStringLiteral:$"{{ {f("}")} " CharLiteral:'\'' )"},
        {u"\"abc\n'ab", "BadToken:\"abc BadToken:'a Identifier:b "},
    };
    for (const auto& [source, expected] : cases) {
        std::string found;
        for (const Token& token : Lexer(source).Lex())
            if (const std::string text = token.ToString(); token.kind != TokenKind::EndOfFile)
                found += text.substr(0, text.find('@')) + ":" + ToUtf8(token.GetText(source)) + " ";
        EXPECT_EQ(found, expected);
    }
}

TEST(ScriptLexer, CountsPlacesInCodeUnits) {
    const std::vector<Token> tokens = Lexer(u"a\r\n\t/*\U0001F69A*/b\n").Lex();
    ASSERT_EQ(tokens.size(), 3u);
    EXPECT_EQ(tokens[1].ToString(), "Identifier@2:8[10+1]");
    EXPECT_EQ(tokens[2].ToString(), "EndOfFile@3:1[12+0]");
}

}  // namespace game::scripting
