#include "game/scripting/binding/async_lowering.h"

#include "game/scripting/binding/debug_instrumenter.h"
#include "game/scripting/binding/machine.h"
#include "game/scripting/binding/receiver.h"
#include "game/scripting/binding/state_splitter.h"

namespace game::scripting {
namespace {

bool IsAsyncMethod(const MethodDeclaration& method) {
    return engine::Has(method.modifiers, Modifiers::Async) || AwaitFinder(method.body) || AwaitFinder(method.expressionBody);
}

bool CanBeAsync(const TypeRef* returned) {
    if (auto* named = returned->As<NamedTypeRef>())
        return (named->parts.back() == "Task" || named->parts.back() == "ValueTask") && named->typeArguments.size() <= 1;
    return returned->ToString() == "void";
}

template <class P> NameSet NamesOf(const std::vector<P>& parameters) {
    NameSet names;
    for (const P& parameter : parameters) names.insert(parameter.name);
    return names;
}

const BlockStatement* BodyOf(const Builder& make, const BlockStatement* block, const Expression* value) {
    return block ? block : value ? make.Block({make.Return(value)}) : make.Block({});
}

// A method or lambda on its way into a generated class.
struct AsyncBody {
    Builder make;
    std::string name;  // name of the method, or "Lambda"
    const BlockStatement* body;
    const Expression* receiver;  // null in static code
    std::vector<LambdaParameter> parameters{};
    std::vector<std::string> captured{};
    bool debug = false, isVoid = false;
};

struct ClassLowering {
    SyntaxArena& arena;
    std::vector<ScriptDiagnostic>& diagnostics;
    Nodes<SyntaxNode>& generated;
    bool debug;
    const ClassDeclaration& owner;
    NameSet memberNames = CollectMemberNames(owner);

    const MethodDeclaration* LowerMethod(MethodDeclaration method) {
        const Builder make{arena, method.location};
        const bool isStatic = engine::Has(method.modifiers, Modifiers::Static), isAsync = IsAsyncMethod(method);
        const Expression* self = isStatic ? nullptr : make.Make<ThisExpression>();
        // The lambdas of an async method move into the state machine with it, where `this` would mean the machine.
        LowerAsyncLambdasInMethod(method, self && isAsync ? make.Name("__this0") : self);
        if (!isAsync) return arena.Keep(std::move(method));

        if (!CanBeAsync(method.returnType))
            diagnostics.push_back({DiagnosticSeverity::Error, "VYR0123", "async method return type must be Task or Task<T>",
                                   method.returnType->location});
        AsyncBody code{make, method.name, BodyOf(make, method.body, method.expressionBody), self};
        for (const Parameter& parameter : method.parameters)
            code.parameters.push_back({parameter.name, parameter.type, parameter.location});
        code.debug = debug;
        code.isVoid = method.returnType->ToString() == "void";
        method.body = MoveIntoMachine(code);
        method.expressionBody = nullptr;
        method.modifiers = method.modifiers & engine::operator~(Modifiers::Async);
        method.isLoweredStub = true;
        return arena.Keep(std::move(method));
    }

    void LowerAsyncLambdasInMethod(MethodDeclaration& method, const Expression* receiver) {
        const auto lower = [&]<class T>(const T*& code) {
            if (!code) return;
            code = static_cast<const T*>(
                RewriteInScope(arena, code, NamesOf(method.parameters), [&](const SyntaxNode* node, const NameSet& locals) {
                    auto* lambda = node->As<LambdaExpression>();
                    return lambda && (AwaitFinder(lambda->blockBody) || AwaitFinder(lambda->expressionBody))
                               ? LowerAsyncLambda(*lambda, locals, receiver)
                               : nullptr;
                }));
        };
        lower(method.body);
        lower(method.expressionBody);
    }

    const LambdaExpression* LowerAsyncLambda(const LambdaExpression& lambda, const NameSet& outerNames,
                                             const Expression* receiver) {
        const Builder make{arena, lambda.location};
        AsyncBody code{make, "Lambda", BodyOf(make, lambda.blockBody, lambda.expressionBody), receiver, lambda.parameters};
        NameSet seen;
        code.body = RewriteInScope(
                        arena, code.body, NamesOf(lambda.parameters),
                        [&](const SyntaxNode* node, const NameSet& locals) -> const SyntaxNode* {
                            auto* identifier = node->As<IdentifierExpression>();
                            if (!identifier || locals.contains(identifier->name) || !outerNames.contains(identifier->name))
                                return nullptr;
                            if (seen.insert(identifier->name).second) code.captured.push_back(identifier->name);
                            return arena.Make<IdentifierExpression>(node->location, "__cap_" + identifier->name);
                        })
                        ->As<BlockStatement>();
        return make.Make<LambdaExpression>(lambda.parameters, nullptr, MoveIntoMachine(code));
    }

    // Generates the state machine's class, and returns the body of the stub that starts it.
    const BlockStatement* MoveIntoMachine(const AsyncBody& code) {
        const BlockStatement* body = code.body;
        if (code.receiver)
            body = ImplicitThisQualifier(arena, ThisRewriter(arena, body, "__this0", owner.name), memberNames,
                                         NamesOf(code.parameters), "__this0")
                       ->As<BlockStatement>();
        if (code.debug) body = DebugInstrumenter::InstrumentBody(arena, body, code.name, owner.name);
        const std::string name = "__SM_" + owner.name + "_" + code.name + "_" + std::to_string(generated.size());
        generated.push_back(BuildStateMachineClass(code, name, body));
        return BuildStubBody(code, name);
    }

    const ClassDeclaration* BuildStateMachineClass(const AsyncBody& code, const std::string& name, const Statement* body) {
        AsyncLoweringContext context{arena, diagnostics};
        body = NormaliseAsyncBody(context, body);
        const BlockStatement* moveNext = SplitIntoStates(context, body, code.make.at);

        StateMachine machine(code.make, name, owner.name);
        for (const char* field : {"__state", "__pc"}) machine.AddField(field, machine.Predefined("int"));
        for (const char* field : {"__builder", "__handlers", "__pendingEx", "__pendingRet"})
            machine.AddField(field, nullptr);
        machine.AddField("__hasPendingRet", machine.Predefined("bool"));
        if (code.receiver) machine.AddField("__this0", nullptr);
        for (const LambdaParameter& parameter : code.parameters) machine.AddField(parameter.name, parameter.type);
        machine.AddLocals(body);
        AnyStatement(body, [&](const Statement* statement) {
            if (auto* attempt = statement->As<TryStatement>())
                for (const CatchClause& clause : attempt->catches)
                    machine.AddField(*clause.variableName, clause.exceptionType);
            return false;
        });
        for (const std::string& field : context.extraFields) machine.AddField(field, nullptr);
        if (code.debug)
            for (const char* field : {"__dbgF", "__dbgT", "__dbgE"}) machine.AddField(field, nullptr);
        machine.AddMethod("void", "MoveNext", moveNext);
        for (const std::string& variable : code.captured) machine.AddField("__cap_" + variable, nullptr);
        return machine.Type();
    }

    static const BlockStatement* BuildStubBody(const AsyncBody& code, const std::string& name) {
        const Builder& make = code.make;
        Nodes<Statement> stub;
        for (const std::string& variable : code.captured) stub.push_back(make.Do(make.Name(variable)));
        stub.push_back(make.Declare(nullptr, "__sm", make.Make<NewExpression>(make.Make<NamedTypeRef>(std::vector{name}))));
        const auto set = [&](const std::string& field, const Expression* value) {
            stub.push_back(make.Assign(make.Member(make.Name("__sm"), field), value));
        };
        set("__state", make.Integer(-1));
        set("__pc", make.Integer(0));
        set("__hasPendingRet", make.Boolean(false));
        set("__builder", BuilderCall(make, code.isVoid ? "CreateVoidBuilder" : "CreateBuilder"));
        if (code.receiver) set("__this0", code.receiver);
        for (const LambdaParameter& parameter : code.parameters) set(parameter.name, make.Name(parameter.name));
        for (const std::string& variable : code.captured) set("__cap_" + variable, make.Name(variable));
        stub.push_back(make.Return(BuilderCall(make, "Start", {make.Name("__sm")})));
        return make.Block(std::move(stub));
    }
};

}  // namespace

const CompilationUnit* AsyncLowering::Lower(SyntaxArena& arena, const CompilationUnit* unit,
                                            std::vector<ScriptDiagnostic>& diagnostics, bool debug) {
    Nodes<SyntaxNode> generated;
    CompilationUnit lowered = *unit;
    for (const SyntaxNode*& item : lowered.members) {
        auto* owner = item->As<ClassDeclaration>();
        if (!owner) continue;
        ClassLowering lowering{arena, diagnostics, generated, debug, *owner};
        ClassDeclaration* type = arena.Keep(*owner);
        for (const MemberDeclaration*& member : type->members)
            if (auto* method = member->As<MethodDeclaration>()) member = lowering.LowerMethod(*method);
        item = type;
    }
    if (generated.empty()) return unit;
    lowered.members.insert(lowered.members.end(), generated.begin(), generated.end());
    lowered.usings.push_back(
        arena.Make<UsingDirective>(unit->location, std::vector<std::string>{"VYRGames", "Scripting", "VirtualMachine"}));
    return arena.Keep(std::move(lowered));
}

}  // namespace game::scripting
