#include "game/scripting/lexing/token.h"

#include <fmt/format.h>

#include <map>

namespace game::scripting {
namespace {

struct KindText {
    std::string_view name;
    std::string_view text;  // from the first keyword on, how it is spelled; before that, what messages call it
};

constexpr KindText kinds[] = {
    {"EndOfFile", "end of input"},
    {"BadToken", "invalid token"},
    {"Whitespace", "whitespace"},
    {"Newline", "newline"},
    {"LineComment", "comment"},
    {"BlockComment", "comment"},
    {"IntegerLiteral", "integer literal"},
    {"FloatLiteral", "float literal"},
    {"StringLiteral", "string literal"},
    {"InterpolatedStringLiteral", "InterpolatedStringLiteral"},
    {"CharLiteral", "char literal"},
    {"Identifier", "identifier"},
    {"UsingKeyword", "using"},
    {"NamespaceKeyword", "namespace"},
    {"ClassKeyword", "class"},
    {"StructKeyword", "struct"},
    {"InterfaceKeyword", "interface"},
    {"EnumKeyword", "enum"},
    {"PublicKeyword", "public"},
    {"PrivateKeyword", "private"},
    {"ProtectedKeyword", "protected"},
    {"InternalKeyword", "internal"},
    {"StaticKeyword", "static"},
    {"ReadonlyKeyword", "readonly"},
    {"ConstKeyword", "const"},
    {"VarKeyword", "var"},
    {"VoidKeyword", "void"},
    {"IntKeyword", "int"},
    {"LongKeyword", "long"},
    {"ShortKeyword", "short"},
    {"ByteKeyword", "byte"},
    {"UintKeyword", "uint"},
    {"UlongKeyword", "ulong"},
    {"UshortKeyword", "ushort"},
    {"SbyteKeyword", "sbyte"},
    {"FloatKeyword", "float"},
    {"DoubleKeyword", "double"},
    {"DecimalKeyword", "decimal"},
    {"BoolKeyword", "bool"},
    {"StringKeyword", "string"},
    {"CharKeyword", "char"},
    {"ObjectKeyword", "object"},
    {"TrueKeyword", "true"},
    {"FalseKeyword", "false"},
    {"NullKeyword", "null"},
    {"IfKeyword", "if"},
    {"ElseKeyword", "else"},
    {"WhileKeyword", "while"},
    {"ForKeyword", "for"},
    {"ForeachKeyword", "foreach"},
    {"DoKeyword", "do"},
    {"SwitchKeyword", "switch"},
    {"CaseKeyword", "case"},
    {"DefaultKeyword", "default"},
    {"BreakKeyword", "break"},
    {"ContinueKeyword", "continue"},
    {"ReturnKeyword", "return"},
    {"NewKeyword", "new"},
    {"ThisKeyword", "this"},
    {"BaseKeyword", "base"},
    {"TypeofKeyword", "typeof"},
    {"IsKeyword", "is"},
    {"AsKeyword", "as"},
    {"InKeyword", "in"},
    {"OutKeyword", "out"},
    {"RefKeyword", "ref"},
    {"ParamsKeyword", "params"},
    {"ThrowKeyword", "throw"},
    {"TryKeyword", "try"},
    {"CatchKeyword", "catch"},
    {"FinallyKeyword", "finally"},
    {"SealedKeyword", "sealed"},
    {"AbstractKeyword", "abstract"},
    {"VirtualKeyword", "virtual"},
    {"OverrideKeyword", "override"},
    {"YieldKeyword", "yield"},
    {"GetKeyword", "get"},
    {"SetKeyword", "set"},
    {"WhereKeyword", "where"},
    {"AsyncKeyword", "async"},
    {"AwaitKeyword", "await"},
    {"OperatorKeyword", "operator"},
    {"GotoKeyword", "goto"},
    {"NameofKeyword", "nameof"},
    {"CheckedKeyword", "checked"},
    {"UncheckedKeyword", "unchecked"},
    {"NotKeyword", "not"},
    {"OpenParen", "("},
    {"CloseParen", ")"},
    {"OpenBrace", "{"},
    {"CloseBrace", "}"},
    {"OpenBracket", "["},
    {"CloseBracket", "]"},
    {"Semicolon", ";"},
    {"Comma", ","},
    {"Dot", "."},
    {"Colon", ":"},
    {"DoubleColon", "::"},
    {"QuestionMark", "?"},
    {"QuestionDot", "?."},
    {"QuestionQuestion", "??"},
    {"QuestionQuestionEquals", "?\?="},
    {"Arrow", "=>"},
    {"Equals", "="},
    {"EqualsEquals", "=="},
    {"NotEquals", "!="},
    {"LessThan", "<"},
    {"LessThanEquals", "<="},
    {"GreaterThan", ">"},
    {"GreaterThanEquals", ">="},
    {"Plus", "+"},
    {"Minus", "-"},
    {"Star", "*"},
    {"Slash", "/"},
    {"Percent", "%"},
    {"Ampersand", "&"},
    {"Pipe", "|"},
    {"Caret", "^"},
    {"Tilde", "~"},
    {"Bang", "!"},
    {"AmpersandAmpersand", "&&"},
    {"PipePipe", "||"},
    {"LessThanLessThan", "<<"},
    {"GreaterThanGreaterThan", ">>"},
    {"PlusEquals", "+="},
    {"MinusEquals", "-="},
    {"StarEquals", "*="},
    {"SlashEquals", "/="},
    {"PercentEquals", "%="},
    {"AmpersandEquals", "&="},
    {"PipeEquals", "|="},
    {"CaretEquals", "^="},
    {"LessThanLessThanEquals", "<<="},
    {"GreaterThanGreaterThanEquals", ">>="},
    {"PlusPlus", "++"},
    {"MinusMinus", "--"},
};
constexpr size_t firstSpelled = size_t(TokenKind::UsingKeyword);
static_assert(std::size(kinds) == size_t(TokenKind::MinusMinus) + 1);

}  // namespace

std::string Token::ToString() const {
    return fmt::format("{}@{}:{}[{}+{}]", kinds[size_t(kind)].name, line, column, start, length);
}

std::optional<TokenKind> KindSpelled(std::u16string_view text) {
    static const auto spellings = [] {
        std::map<std::u16string, TokenKind, std::less<>> all;
        for (size_t i = firstSpelled; i < std::size(kinds); ++i)
            all.emplace(std::u16string(kinds[i].text.begin(), kinds[i].text.end()), TokenKind(i));
        return all;
    }();
    const auto found = spellings.find(text);
    if (found == spellings.end()) return std::nullopt;
    return found->second;
}

std::string TokenKindFormat::Describe(TokenKind kind) {
    const size_t row = size_t(kind);
    if (row >= std::size(kinds)) return std::to_string(int(kind));
    return row < firstSpelled ? std::string(kinds[row].text) : fmt::format("'{}'", kinds[row].text);
}

}  // namespace game::scripting
