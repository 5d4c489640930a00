#pragma once

#include <map>

#include "game/scripting/binding/builder.h"

namespace game::scripting {

// The class that an iterator or an async method moves into, member by member.
class StateMachine {
public:
    StateMachine(const Builder& make, std::string name, std::string owner)
        : make_(make), type_(make.Make<ClassDeclaration>(std::move(name))) {
        type_->modifiers = Modifiers::Public;
        type_->isStateMachine = true;
        type_->movedFrom = std::move(owner);
    }

    // Locals of one name share a field. If their types differ it is an object, since a store converts to the field's type.
    void AddField(const std::string& name, const TypeRef* declared) {
        if (!declared) declared = Predefined("object");
        FieldDeclaration*& field = fields_[name];
        if (!field)
            field = Add(make_.Make<FieldDeclaration>(declared, std::vector<VariableDeclarator>{{name, nullptr, make_.at}}));
        else if (field->declaredType->ToString() != declared->ToString()) field->declaredType = Predefined("object");
    }

    void AddLocals(const Statement* body) {
        AnyStatement(body, [&](const Statement* statement) {
            if (auto* loop = statement->As<ForeachStatement>()) AddField(loop->variableName, loop->elementType);
            if (auto* declaration = statement->As<LocalVariableDeclaration>())
                for (const VariableDeclarator& local : declaration->declarators)
                    AddField(local.name, declaration->declaredType);
            return false;
        });
        AddNamesOfPatterns(body);
    }

    // Patterns declare locals, too: "if (o is Body found)".
    void AddNamesOfPatterns(const SyntaxNode* node) {
        const auto add = [this](const std::optional<std::string>& name) {
            if (name) AddField(*name, nullptr);
        };
        if (auto* test = node->As<IsExpression>()) add(test->patternName);
        if (auto* pattern = node->As<TypePattern>()) add(pattern->name);
        if (auto* pattern = node->As<VarPattern>()) add(pattern->name);
        RewriteChildren(make_.arena, node, [this](const SyntaxNode* child) { return AddNamesOfPatterns(child), child; });
    }

    void AddMethod(const char* returns, const char* name, const BlockStatement* body) {
        Add(make_.Make<MethodDeclaration>(Predefined(returns), name))->body = body;
    }
    const TypeRef* Predefined(const char* keyword) const { return make_.Make<PredefinedTypeRef>(keyword); }
    const ClassDeclaration* Type() const { return type_; }

private:
    template <class Member> Member* Add(Member* member) {
        member->modifiers = Modifiers::Public;
        type_->members.push_back(member);
        return member;
    }

    Builder make_;
    ClassDeclaration* type_;
    std::map<std::string, FieldDeclaration*> fields_;
};

}  // namespace game::scripting
