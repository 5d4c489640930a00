#include "game/scripting/emitter/emitter.h"

#include <algorithm>

#include "game/scripting/embedding/exceptions.h"
#include "game/scripting/emitter/body_emitter.h"
#include "game/scripting/emitter/class_emitter.h"
#include "game/scripting/vm/conversions.h"

namespace VYRGames::Scripting::Emit {
namespace {

constexpr int kLongestLine = 100;  // of base classes: much walks it by recursion

// Everything is declared before any body is compiled, so the order in a script does not matter.
class UnitEmitter {
public:
    UnitEmitter(Compilation& unit, const CompilationUnit& source) : unit_(unit), source_(source) {}

    void Run() {
        DeclareFunctions();
        for (const InterfaceDeclaration* declaration : MembersOfKind<InterfaceDeclaration>()) DeclareInterface(*declaration);
        for (const EnumDeclaration* declaration : MembersOfKind<EnumDeclaration>()) DeclareEnum(*declaration);
        for (const ClassDeclaration* declaration : MembersOfKind<ClassDeclaration>()) DeclareClass(*declaration);
        for (const StructDeclaration* declaration : MembersOfKind<StructDeclaration>()) DeclareClass(AsClass(*declaration));
        for (ClassEmitter& type : classes_) LinkBaseClass(type);
        for (ClassEmitter& type : classes_) LayOut(type);
        for (ClassEmitter& type : classes_) CheckInterfaces(type);
        for (ClassEmitter& type : classes_) type.CompileMembers();
        if (functions_) functions_->CompileMembers();

        Nodes<Statement> statements;
        for (const SyntaxNode* member : source_.Members)
            if (member->IsStatement()) statements.push_back(static_cast<const Statement*>(member));
        unit_.Output.TopLevel = &BodyEmitter(unit_, nullptr, true).CompileTopLevel(statements);
        unit_.Output.TypesByName = unit_.Resolver.ScriptTypes;
    }

private:
    template <class T> Nodes<T> MembersOfKind() const {
        Nodes<T> found;
        for (const SyntaxNode* member : source_.Members)
            if (member->As<T>()) found.push_back(member->As<T>());
        return found;
    }

    ScriptType& Register(const std::string& name, bool isGenerated = false) {
        ScriptType& type = unit_.AddType(name);
        if (!isGenerated && !unit_.Resolver.ResolveScriptType(name)) unit_.Output.DeclaredTypes.push_back(name);
        unit_.Resolver.RegisterScriptType(type);
        return type;
    }

    // They are the static methods of a class without a name.
    void DeclareFunctions() {
        auto* const holder = unit_.Arena.Make<ClassDeclaration>(source_.Location, "<TopLevel>");
        for (const MethodDeclaration* function : MembersOfKind<MethodDeclaration>()) {
            MethodDeclaration* const method = unit_.Arena.Keep(*function);
            method->Modifiers = Modifiers::Static;
            holder->Members.push_back(method);
        }
        if (holder->Members.empty()) return;
        functions_.emplace(unit_, *holder, unit_.AddType(holder->Name)).DeclareMembers();
        unit_.Output.TopLevelType = &functions_->Type;
    }

    void DeclareInterface(const InterfaceDeclaration& declaration) {
        Register(declaration.Name).IsAbstract = true;
        interfaces_[declaration.Name] = &declaration;
    }

    // Its members are static fields of 64 bits, whatever type it names.
    void DeclareEnum(const EnumDeclaration& declaration) {
        ScriptType& type = Register(declaration.Name);
        uint64_t next = 0;
        for (const EnumMember& member : declaration.Members) {
            if (member.Value) {
                StackSlot value = TryEvaluateConstant(*member.Value).value_or(StackSlot());
                ConvertArgument(value, *Builtin().Int64);
                if (value.IsInt()) next = uint64_t(value.I64);
                else
                    unit_.Report("VYR0140", member.Location, "enum member '" + member.Name + "' must have a constant value");
            }
            AddStaticField(
                type,
                {.Name = member.Name, .DeclaredType = Builtin().Int64, .InitialValue = StackSlot::FromI64(int64_t(next++))});
        }
    }

    // Objects of a struct are shared like any others.
    const ClassDeclaration& AsClass(const StructDeclaration& type) {
        auto* const made = unit_.Arena.Make<ClassDeclaration>(type.Location, type.Name, type.TypeParameters,
                                                              type.ConstraintClauses, type.BaseList, type.Members);
        made->Modifiers = type.Modifiers;
        return *made;
    }

    void DeclareClass(const ClassDeclaration& declaration) {
        ScriptType& type = Register(declaration.Name, declaration.IsStateMachine);
        type.IsAbstract = engine::Has(declaration.Modifiers, Modifiers::Abstract);
        for (const Syntax::TypeParameter& parameter : declaration.TypeParameters)
            type.TypeParameters.push_back(parameter.Name);
        classesByName_[type.Name] = &classes_.emplace_back(unit_, declaration, type);
    }

    template <class T> static T Named(const std::map<std::string, T>& known, const TypeRef& reference) {
        const auto* const named = reference.As<NamedTypeRef>();
        const auto found = named && named->Parts.size() == 1 ? known.find(named->Parts[0]) : known.end();
        return found == known.end() ? nullptr : found->second;
    }

    void LinkBaseClass(ClassEmitter& derived) {
        if (derived.Declaration.IsStateMachine) {
            const auto owner = classesByName_.find(derived.Declaration.MovedFrom);
            unit_.MovedFrom[&derived.Type] = owner == classesByName_.end() ? nullptr : &owner->second->Type;
        }
        for (const TypeRef* entry : derived.Declaration.BaseList)
            if (!derived.Base) derived.Base = Named(classesByName_, *entry);
    }

    // After its base, whose fields come first.
    void LayOut(ClassEmitter& type) {
        if (type.IsDeclared) return;
        int length = 0;
        for (const ClassEmitter* base = type.Base; base && length <= kLongestLine; base = base->Base) length++;
        if (length > kLongestLine) {
            unit_.Report(
                "VYR0200", type.Declaration.Location,
                fmt::format("The class '{}' is its own base, or has more than {} bases", type.Type.Name, kLongestLine));
            type.Base = nullptr;
        }
        if (type.Base) LayOut(*type.Base);
        type.DeclareMembers();
    }

    void CheckInterfaces(const ClassEmitter& type) {
        for (const TypeRef* entry : type.Declaration.BaseList)
            if (const InterfaceDeclaration* contract = Named(interfaces_, *entry))
                for (const MemberDeclaration* member : contract->Members)
                    if (auto* method = member->As<MethodDeclaration>()) CheckHas(type, *method);
    }

    void CheckHas(const ClassEmitter& type, const MethodDeclaration& wanted) {
        unit_.Spend(1);
        const auto fits = [&](const ScriptMethod* method) { return method->Parameters.size() == wanted.Parameters.size(); };
        if (std::ranges::any_of(type.Type.MethodsRecursive(wanted.Name), fits)) return;
        unit_.Report("VYR0133", type.Declaration.Location,
                     fmt::format("class '{}' does not implement interface method '{}' with {} argument(s)", type.Type.Name,
                                 wanted.Name, wanted.Parameters.size()));
    }

    Compilation& unit_;
    const CompilationUnit& source_;
    std::optional<ClassEmitter> functions_;
    std::deque<ClassEmitter> classes_;
    std::map<std::string, ClassEmitter*> classesByName_;
    std::map<std::string, const InterfaceDeclaration*> interfaces_;
};

}  // namespace

void Emitter::Emit(const CompilationUnit& source, TypeResolver& resolver, const std::set<std::string>& globalNames,
                   Program& into, std::vector<ScriptDiagnostic>& diagnostics) {
    Compilation unit{resolver, globalNames, into, diagnostics};
    const auto tooLarge = [&](const std::exception& why) {
        diagnostics.push_back(
            {DiagnosticSeverity::Error, "VYR0200", std::string("The script is too large: ") + why.what(), unit.Place});
    };
    try {
        UnitEmitter(unit, source).Run();
    } catch (const Compilation::GiveUp&) {
    } catch (const ChunkOverflow& why) {
        tooLarge(why);
    } catch (const ScriptRuntimeException& why) {  // the heap is full
        tooLarge(why);
    }
}

}  // namespace VYRGames::Scripting::Emit
