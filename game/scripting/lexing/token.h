#pragma once

#include <optional>

#include "game/scripting/diagnostic.h"

namespace game::scripting {

// The order is fixed: ranges of it are tested, and token.cpp has a row for each kind.
// The lexer makes no tokens of blanks and comments, nor of ">>" and ">>=": each '>' stands alone, to close type arguments.
enum class TokenKind {
    EndOfFile,
    BadToken,
    Whitespace,
    Newline,
    LineComment,
    BlockComment,
    IntegerLiteral,
    FloatLiteral,
    StringLiteral,
    InterpolatedStringLiteral,
    CharLiteral,
    Identifier,
    UsingKeyword,
    NamespaceKeyword,
    ClassKeyword,
    StructKeyword,
    InterfaceKeyword,
    EnumKeyword,
    PublicKeyword,
    PrivateKeyword,
    ProtectedKeyword,
    InternalKeyword,
    StaticKeyword,
    ReadonlyKeyword,
    ConstKeyword,
    VarKeyword,
    VoidKeyword,
    IntKeyword,
    LongKeyword,
    ShortKeyword,
    ByteKeyword,
    UintKeyword,
    UlongKeyword,
    UshortKeyword,
    SbyteKeyword,
    FloatKeyword,
    DoubleKeyword,
    DecimalKeyword,
    BoolKeyword,
    StringKeyword,
    CharKeyword,
    ObjectKeyword,
    TrueKeyword,
    FalseKeyword,
    NullKeyword,
    IfKeyword,
    ElseKeyword,
    WhileKeyword,
    ForKeyword,
    ForeachKeyword,
    DoKeyword,
    SwitchKeyword,
    CaseKeyword,
    DefaultKeyword,
    BreakKeyword,
    ContinueKeyword,
    ReturnKeyword,
    NewKeyword,
    ThisKeyword,
    BaseKeyword,
    TypeofKeyword,
    IsKeyword,
    AsKeyword,
    InKeyword,
    OutKeyword,
    RefKeyword,
    ParamsKeyword,
    ThrowKeyword,
    TryKeyword,
    CatchKeyword,
    FinallyKeyword,
    SealedKeyword,
    AbstractKeyword,
    VirtualKeyword,
    OverrideKeyword,
    YieldKeyword,
    GetKeyword,
    SetKeyword,
    WhereKeyword,
    AsyncKeyword,
    AwaitKeyword,
    OperatorKeyword,
    GotoKeyword,
    NameofKeyword,
    CheckedKeyword,
    UncheckedKeyword,
    NotKeyword,
    OpenParen,
    CloseParen,
    OpenBrace,
    CloseBrace,
    OpenBracket,
    CloseBracket,
    Semicolon,
    Comma,
    Dot,
    Colon,
    DoubleColon,
    QuestionMark,
    QuestionDot,
    QuestionQuestion,
    QuestionQuestionEquals,
    Arrow,
    Equals,
    EqualsEquals,
    NotEquals,
    LessThan,
    LessThanEquals,
    GreaterThan,
    GreaterThanEquals,
    Plus,
    Minus,
    Star,
    Slash,
    Percent,
    Ampersand,
    Pipe,
    Caret,
    Tilde,
    Bang,
    AmpersandAmpersand,
    PipePipe,
    LessThanLessThan,
    GreaterThanGreaterThan,
    PlusEquals,
    MinusEquals,
    StarEquals,
    SlashEquals,
    PercentEquals,
    AmpersandEquals,
    PipeEquals,
    CaretEquals,
    LessThanLessThanEquals,
    GreaterThanGreaterThanEquals,
    PlusPlus,
    MinusMinus,
};

struct Token {
    TokenKind kind = TokenKind::EndOfFile;
    int start = 0;
    int length = 0;
    int line = 1;
    int column = 1;

    int End() const { return start + length; }
    std::u16string_view GetText(std::u16string_view source) const { return source.substr(start, length); }
    SourceLocation GetLocation(std::shared_ptr<const std::string> sourceName) const {
        return {std::move(sourceName), line, column, start, length};
    }
    std::string ToString() const;  // Identifier@3:5[40+4]
};

// The keyword or operator with exactly this spelling.
std::optional<TokenKind> KindSpelled(std::u16string_view text);

struct TokenKindFormat {
    static std::string Describe(TokenKind kind);  // for messages: identifier, 'foreach', ';'
};

}  // namespace game::scripting
