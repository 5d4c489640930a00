#include "game/scripting/emitter/emitter.h"

#include <algorithm>

#include "game/scripting/embedding/exceptions.h"
#include "game/scripting/emitter/body_emitter.h"
#include "game/scripting/emitter/class_emitter.h"
#include "game/scripting/vm/conversions.h"

namespace game::scripting {
namespace {

constexpr int kLongestLine = 100;  // the longest chain of base classes, since much code walks it by recursion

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
        for (const SyntaxNode* member : source_.members)
            if (member->IsStatement()) statements.push_back(static_cast<const Statement*>(member));
        unit_.output.topLevel = &BodyEmitter(unit_, nullptr, true).CompileTopLevel(statements);
        unit_.output.typesByName = unit_.resolver.scriptTypes;
    }

private:
    template <class T> Nodes<T> MembersOfKind() const {
        Nodes<T> found;
        for (const SyntaxNode* member : source_.members)
            if (member->As<T>()) found.push_back(member->As<T>());
        return found;
    }

    ScriptType& Register(const std::string& name, bool isGenerated = false) {
        ScriptType& type = unit_.AddType(name);
        if (!isGenerated && !unit_.resolver.ResolveScriptType(name)) unit_.output.declaredTypes.push_back(name);
        unit_.resolver.RegisterScriptType(type);
        return type;
    }

    // Top-level functions are the static methods of a class that no script can name.
    void DeclareFunctions() {
        auto* const holder = unit_.arena.Make<ClassDeclaration>(source_.location, "<TopLevel>");
        for (const MethodDeclaration* function : MembersOfKind<MethodDeclaration>()) {
            MethodDeclaration* const method = unit_.arena.Keep(*function);
            method->modifiers = Modifiers::Static;
            holder->members.push_back(method);
        }
        if (holder->members.empty()) return;
        functions_.emplace(unit_, *holder, unit_.AddType(holder->name)).DeclareMembers();
        unit_.output.topLevelType = &functions_->type;
    }

    void DeclareInterface(const InterfaceDeclaration& declaration) {
        Register(declaration.name).isAbstract = true;
        interfaces_[declaration.name] = &declaration;
    }

    // The members of an enumeration are static fields of 64 bits, whatever type it names.
    void DeclareEnum(const EnumDeclaration& declaration) {
        ScriptType& type = Register(declaration.name);
        uint64_t next = 0;
        for (const EnumMember& member : declaration.members) {
            if (member.value) {
                StackSlot value = TryEvaluateConstant(*member.value).value_or(StackSlot());
                ConvertArgument(value, *Builtin().int64);
                if (value.IsInt()) next = uint64_t(value.i64);
                else
                    unit_.Report("VYR0140", member.location, "enum member '" + member.name + "' must have a constant value");
            }
            AddStaticField(
                type,
                {.name = member.name, .declaredType = Builtin().int64, .initialValue = StackSlot::FromI64(int64_t(next++))});
        }
    }

    // Structs of scripts are treated as classes: their objects are shared, not copied.
    const ClassDeclaration& AsClass(const StructDeclaration& type) {
        auto* const made = unit_.arena.Make<ClassDeclaration>(type.location, type.name, type.typeParameters,
                                                              type.constraintClauses, type.baseList, type.members);
        made->modifiers = type.modifiers;
        return *made;
    }

    void DeclareClass(const ClassDeclaration& declaration) {
        ScriptType& type = Register(declaration.name, declaration.isStateMachine);
        type.isAbstract = engine::Has(declaration.modifiers, Modifiers::Abstract);
        for (const TypeParameter& parameter : declaration.typeParameters) type.typeParameters.push_back(parameter.name);
        classesByName_[type.name] = &classes_.emplace_back(unit_, declaration, type);
    }

    template <class T> static T Named(const std::map<std::string, T>& known, const TypeRef& reference) {
        const auto* const named = reference.As<NamedTypeRef>();
        const auto found = named && named->parts.size() == 1 ? known.find(named->parts[0]) : known.end();
        return found == known.end() ? nullptr : found->second;
    }

    void LinkBaseClass(ClassEmitter& derived) {
        if (derived.declaration.isStateMachine) {
            const auto owner = classesByName_.find(derived.declaration.movedFrom);
            unit_.movedFrom[&derived.type] = owner == classesByName_.end() ? nullptr : &owner->second->type;
        }
        for (const TypeRef* entry : derived.declaration.baseList)
            if (!derived.base) derived.base = Named(classesByName_, *entry);
    }

    // Lays out a class after its base, whose fields come first.
    void LayOut(ClassEmitter& type) {
        if (type.isDeclared) return;
        int length = 0;
        for (const ClassEmitter* base = type.base; base && length <= kLongestLine; base = base->base) length++;
        if (length > kLongestLine) {
            unit_.Report(
                "VYR0200", type.declaration.location,
                fmt::format("The class '{}' is its own base, or has more than {} bases", type.type.name, kLongestLine));
            type.base = nullptr;
        }
        if (type.base) LayOut(*type.base);
        type.DeclareMembers();
    }

    void CheckInterfaces(const ClassEmitter& type) {
        for (const TypeRef* entry : type.declaration.baseList)
            if (const InterfaceDeclaration* contract = Named(interfaces_, *entry))
                for (const MemberDeclaration* member : contract->members)
                    if (auto* method = member->As<MethodDeclaration>()) CheckHas(type, *method);
    }

    void CheckHas(const ClassEmitter& type, const MethodDeclaration& wanted) {
        unit_.Spend(1);
        const auto fits = [&](const ScriptMethod* method) { return method->parameters.size() == wanted.parameters.size(); };
        if (std::ranges::any_of(type.type.MethodsRecursive(wanted.name), fits)) return;
        unit_.Report("VYR0133", type.declaration.location,
                     fmt::format("class '{}' does not implement interface method '{}' with {} argument(s)", type.type.name,
                                 wanted.name, wanted.parameters.size()));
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
            {DiagnosticSeverity::Error, "VYR0200", std::string("The script is too large: ") + why.what(), unit.place});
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

}  // namespace game::scripting
