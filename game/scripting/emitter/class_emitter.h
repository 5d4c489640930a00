#pragma once

#include "game/scripting/emitter/compilation.h"

namespace game::scripting {

// Compiles one class: first its fields and signatures, later the bodies of its methods.
class ClassEmitter {
public:
    ClassEmitter(Compilation& unit, const ClassDeclaration& declaration, ScriptType& type)
        : declaration(declaration), type(type), unit_(unit) {}

    void DeclareMembers();  // call it after the members of the base class were declared
    void CompileMembers();

    const ClassDeclaration& declaration;
    ScriptType& type;
    ClassEmitter* base = nullptr;
    bool isDeclared = false;

private:
    struct Body {
        ScriptMethod& method;
        const BlockStatement* block;
        const Expression* value;
        const ConstructorDeclaration* constructor = nullptr;
    };

    ScriptMethod& NewMethod(std::string name, const std::vector<Parameter>&, const TypeRef* returns, Modifiers);
    void DeclareMethod(const MethodDeclaration&);
    void DeclareProperty(const PropertyDeclaration&);
    void DeclareField(const std::string& name, const TypeRef&, const Expression* initializer, const MemberDeclaration&,
                      const VariableDeclarator* declarator);
    void DeclareFieldInitializer();
    std::optional<StackSlot> ConstantOf(const Expression*, const HostType*) const;

    Compilation& unit_;
    std::vector<Body> bodies_;
};

void AddStaticField(ScriptType&, ScriptField);

}  // namespace game::scripting
