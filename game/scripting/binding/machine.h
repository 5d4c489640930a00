#pragma once

#include <map>

#include "game/scripting/binding/builder.h"

namespace VYRGames::Scripting::Binding {

// The class that an iterator or an async method moves into, member by member.
class StateMachine {
public:
    StateMachine(const Builder& make, std::string name, std::string owner)
        : make(make), type(make.Make<ClassDeclaration>(std::move(name))) {
        type->Modifiers = Modifiers::Public;
        type->IsStateMachine = true;
        type->MovedFrom = std::move(owner);
    }

    // Locals of one name share a field. If their types differ it is an object, since a store converts to the field's type.
    void AddField(const std::string& name, const TypeRef* declared) {
        if (!declared) declared = Predefined("object");
        FieldDeclaration*& field = fields[name];
        if (!field)
            field = Add(make.Make<FieldDeclaration>(declared, std::vector<VariableDeclarator>{{name, nullptr, make.at}}));
        else if (field->DeclaredType->ToString() != declared->ToString()) field->DeclaredType = Predefined("object");
    }

    void AddLocals(const Statement* body) {
        AnyStatement(body, [&](const Statement* statement) {
            if (auto* loop = statement->As<ForeachStatement>()) AddField(loop->VariableName, loop->ElementType);
            if (auto* declaration = statement->As<LocalVariableDeclaration>())
                for (const VariableDeclarator& local : declaration->Declarators)
                    AddField(local.Name, declaration->DeclaredType);
            return false;
        });
    }

    void AddMethod(const char* returns, const char* name, const BlockStatement* body) {
        Add(make.Make<MethodDeclaration>(Predefined(returns), name))->Body = body;
    }
    const TypeRef* Predefined(const char* keyword) const { return make.Make<PredefinedTypeRef>(keyword); }
    const ClassDeclaration* Type() const { return type; }

private:
    template <class Member> Member* Add(Member* member) {
        member->Modifiers = Modifiers::Public;
        type->Members.push_back(member);
        return member;
    }

    Builder make;
    ClassDeclaration* type;
    std::map<std::string, FieldDeclaration*> fields;
};

}  // namespace VYRGames::Scripting::Binding
