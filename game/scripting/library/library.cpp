#include "game/scripting/library/library.h"

#include <algorithm>

#include "engine/core/error.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/errors.h"

namespace game::scripting {
namespace {

class SignatureReader {
public:
    SignatureReader(std::string_view text, const HostType& form) : text_(text), form_(form) {
        if (form.library) names_ = form.library->TypeParameters();
    }

    TypeList Types() {
        TypeList types;
        while (!text_.empty() && (types.empty() || Accept(","))) types.push_back(&Type());
        return types;
    }

    void Member(HostMember& member) {
        member.owner = member.type = &form_;
        if (Accept("new(")) {
            member.name = ".ctor";
            member.kind = MemberKind::Constructor;
            member.isStatic = true;
            return Parameters(member, ")");
        }
        if (Accept("generic ")) member.genericNames.emplace_back(names_.emplace_back("T"));
        member.isStatic = Accept("static ");
        member.type = &Type();
        member.name = Accept("this") ? "Item" : Word();
        const bool isMethod = Accept("(");
        member.kind = isMethod ? MemberKind::Method : MemberKind::Property;
        if (isMethod || Accept("[")) Parameters(member, isMethod ? ")" : "]");
    }

private:
    void Parameters(HostMember& member, std::string_view closer) {
        for (; !Accept(closer); Accept(",")) {
            const bool isOut = Accept("out ");
            const HostType& type = Type();
            member.parameters.push_back({.name = std::string(Word()), .type = &type, .isByRef = isOut, .isOut = isOut});
        }
    }

    const HostType& Type() {
        const std::string name(Word());
        const HostType* type = nullptr;
        if (Accept("<")) {
            const TypeList arguments = Types();
            Accept(">");
            type = Close(Known(name + "`" + std::to_string(arguments.size())), arguments);
        } else if (const auto own = std::ranges::find(names_, name); own != names_.end()) {
            const std::size_t number = std::size_t(own - names_.begin());
            type = number < form_.arguments.size() ? form_.arguments[number] : &TypeParameterAt(number);
        } else {
            type = &Known(name);
        }
        return Accept("[]") ? ArrayOf(*type) : *type;
    }

    const HostType& Known(const std::string& name) const {
        for (const HostType* type : {KeywordType(name), FindLibraryType(name)})
            if (type) return *type;
        throw engine::InvalidOperation("The library's " + form_.name + " mentions the unknown type '" + name + "'");
    }

    std::string_view Word() {
        Accept("");
        const std::string_view word = text_.substr(0, text_.find_first_of(" <>()[],"));
        text_.remove_prefix(word.size());
        return word;
    }
    bool Accept(std::string_view wanted) {
        while (text_.starts_with(' ')) text_.remove_prefix(1);
        if (!text_.starts_with(wanted)) return false;
        text_.remove_prefix(wanted.size());
        return true;
    }

    std::string_view text_;
    const HostType& form_;
    std::vector<std::string_view> names_;  // names of the type's parameters, then of the method's
};

}  // namespace

std::size_t LibraryCall::Index(std::size_t i, std::size_t end) const {
    if (uint64_t(values[i].i64) >= end) RefuseRange(i);
    return std::size_t(values[i].i64);
}

void LibraryCall::RefuseRange(std::size_t i) const {
    Raise("ArgumentOutOfRangeException",
          fmt::format("{}.{}: '{}' is out of range.", member.owner->DisplayName(), member.name,
                      i < member.parameters.size() ? member.parameters[i].name : "value"));
}

void LibraryCall::RefuseArgument(std::size_t i) const {
    Raise(values[i].IsNull() ? "ArgumentNullException" : "ArgumentException",
          fmt::format("{}.{}: '{}' cannot be {}.", member.owner->DisplayName(), member.name, member.parameters[i].name,
                      TypeNameOf(values[i])));
}

void LibraryCall::RefuseReceiver() const {
    Raise("InvalidCastException", fmt::format("A value of type {} has no member '{}'.", TypeNameOf(self), member.name));
}

StackSlot SlotOf(std::u16string_view text) {
    Budget::CountAllocation(int64_t(text.size()), "string");
    return MakeText(text);
}

std::vector<std::string_view> LibraryType::TypeParameters() const {
    std::vector<std::string_view> names;
    for (std::size_t at = declaration.find('<'); at < declaration.size() - 1;) {
        const std::size_t end = declaration.find_first_of(",>", ++at);
        names.push_back(std::string_view(declaration).substr(at, end - at));
        at = end;
    }
    return names;
}

std::string LibraryType::FullName() const {
    const std::size_t arity = TypeParameters().size();
    return arity ? declaration.substr(0, declaration.find('<')) + "`" + std::to_string(arity) : declaration;
}

std::string_view LibraryType::Module() const { return declaration.starts_with("System.") ? "System" : "VYRGames.Scripting"; }

TypeList LibraryType::Ancestors(const HostType& form) const { return SignatureReader(bases, form).Types(); }

void LibraryType::Fill(const HostType& form, std::deque<HostMember>& members) const {
    for (const LibraryMember& declared : this->members) {
        HostMember& member = members.emplace_back();
        SignatureReader(declared.signature, form).Member(member);
        member.run = declared.run;
        member.write = declared.write;
        member.canWrite = declared.write;
    }
}

const LibraryTypes& Library() {
    static const LibraryTypes* const all = [] {
        auto* const types = new LibraryTypes;
        for (const auto add : {AddCore, AddNumbers, AddTexts, AddLists, AddTables, AddStateMachines}) add(*types);
        return types;
    }();
    return *all;
}

}  // namespace game::scripting
