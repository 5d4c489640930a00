import { EditorState, StateEffect, StateField, Prec } from '@codemirror/state'
import { EditorView, drawSelection, highlightActiveLine, highlightActiveLineGutter, highlightSpecialChars, hoverTooltip, keymap, lineNumbers, showTooltip } from '@codemirror/view'
import { defaultKeymap, history, historyKeymap, indentWithTab, toggleComment, undo as undoLast } from '@codemirror/commands'
import { HighlightStyle, StreamLanguage, bracketMatching, foldGutter, foldKeymap, indentOnInput, indentUnit, syntaxHighlighting } from '@codemirror/language'
import { autocompletion, closeBrackets, closeBracketsKeymap, completeAnyWord, completionKeymap, snippet } from '@codemirror/autocomplete'
import { forceLinting, lintGutter, lintKeymap, linter } from '@codemirror/lint'
import { highlightSelectionMatches, searchKeymap } from '@codemirror/search'
import { csharp } from '@codemirror/legacy-modes/mode/clike'
import { css } from '@codemirror/lang-css'
import { json } from '@codemirror/lang-json'
import { markdown as markdownLanguage } from '@codemirror/lang-markdown'
import { xml } from '@codemirror/lang-xml'
import { tags } from '@lezer/highlight'
import { get, post } from './api.js'
import { el } from './dom.js'
import { level } from './level.js'
import { describe, eventSource, markdown, reference } from './reference.js'

const colours = syntaxHighlighting(HighlightStyle.define([
    { tag: [tags.keyword, tags.modifier, tags.bool, tags.null], color: '#ff8f6b' },
    { tag: [tags.typeName, tags.className, tags.standard(tags.variableName), tags.tagName], color: '#7cc7ff' },
    { tag: [tags.string, tags.character, tags.attributeValue], color: '#a8d977' },
    { tag: [tags.number, tags.atom, tags.color], color: '#ffd479' },
    { tag: [tags.comment, tags.meta], color: '#8390a3', fontStyle: 'italic' },
    { tag: [tags.function(tags.variableName), tags.attributeName, tags.propertyName], color: '#d9b8ff' },
    { tag: tags.heading, fontWeight: 'bold' },
]))

const place = (doc, offset) => {
    const line = doc.lineAt(offset)
    return { line: line.number, column: offset - line.from + 1 }
}
const isScript = path => path.endsWith('.cs')
const question = (state, offset) => ({ text: state.doc.toString(), ...place(state.doc, offset) })

// ---- Completion

const KINDS = { Method: 'method', Property: 'property', Field: 'property', Variable: 'variable', Class: 'class', Keyword: 'keyword', Snippet: 'text', Enum: 'enum', Event: 'function' }
const RANK = { Variable: 3, Method: 1, Property: 1, Field: 1, Snippet: -1, Keyword: -2 }

// Completes the names of methods that the game calls. They are offered where a method can be declared, and inserted as a
// whole method.
function events(context, word) {
    const line = context.state.doc.lineAt(context.pos)
    const before = context.state.doc.sliceString(0, line.from).replace(/\/\/.*|"(\\.|[^"\\])*"/g, '')
    const depth = (before.match(/{/g)?.length ?? 0) - (before.match(/}/g)?.length ?? 0)
    if (depth > 0 || !/^\s*(void\s+)?\w*$/.test(line.text.slice(0, context.pos - line.from))) return []
    return reference.events.map(event => ({
        label: event.name,
        type: 'function',
        detail: `(${event.parameters})`,
        boost: 4,
        info: () => el('div.about', event.description),
        apply: (view, completion, from, to) => {
            const start = /void\s+$/.exec(line.text.slice(0, from - line.from))
            snippet(eventSource(event).trimEnd().replace('    \n', '\t${}\n'))(view, completion, from - (start?.[0].length ?? 0), to)
        },
    })).filter(option => option.label.toLowerCase().startsWith(word.toLowerCase()))
}

function toOption(item) {
    const option = { label: item.label, type: KINDS[item.kind], detail: item.detail ?? undefined, boost: RANK[item.kind] ?? 0 }
    if (item.snippet) option.apply = snippet(item.insertText.replace('$0', '${}'))
    const known = item.kind !== 'Variable' && item.kind !== 'Keyword' && describe(item.label, item.detail)
    if (known?.description) option.info = () => el('div.about', known.description, known.example && el('pre', known.example))
    return option
}

// Completes the names of the level's objects in World.Find("...").
async function objectNames(context) {
    const typed = context.matchBefore(/(^|[^.\w]|World\.)Find(All)?\("[^"\\]*/)
    if (!typed) return null
    const { objects } = await get('/api/objects').catch(() => ({ objects: [] }))
    const apply = (view, { label }, from, to) => {  // the cursor is placed behind the closing quote
        const isClosed = view.state.sliceDoc(to, to + 1) === '"'
        view.dispatch({ changes: { from, to, insert: isClosed ? label : `${label}"` }, selection: { anchor: from + label.length + 1 } })
    }
    // The groups are sorted by use: the last one has objects of other modes.
    const groups = [...new Set(objects.map(each => each.group))]
    const options = objects.map(({ name, group }) => ({ label: name, detail: group, type: 'variable', boost: -groups.indexOf(group), apply }))
    return { from: typed.from + typed.text.indexOf('"') + 1, options, validFor: /^[^"\\]*$/ }
}

async function complete(context) {
    const objects = await objectNames(context)
    if (objects) return objects
    const word = context.matchBefore(/\w*/)
    const before = context.state.sliceDoc(Math.max(0, word.from - 1), word.from)
    if (word.from === word.to && before !== '.' && !context.explicit) return null
    const line = context.state.doc.lineAt(context.pos)
    const typed = line.text.slice(0, context.pos - line.from).replace(/"(\\.|[^"\\])*"/g, '')
    if (/\/\/|"/.test(typed)) return null  // inside a comment or a text
    const stop = new AbortController()
    context.addEventListener('abort', () => stop.abort())
    try {
        const { items } = await post('/api/complete', question(context.state, context.pos), stop.signal)
        const named = before === '.' ? [] : events(context, word.text)
        return { from: word.from, options: [...named, ...items.map(toOption)], validFor: /^\w*$/ }
    } catch {
        return completeAnyWord(context)
    }
}

// ---- Explanations when the mouse rests on a word

const explain = hoverTooltip(async (view, pos) => {
    const word = view.state.wordAt(pos)
    if (!word) return null
    const { contents } = await post('/api/hover', question(view.state, pos)).catch(() => ({}))
    const name = view.state.sliceDoc(word.from, word.to)
    const event = reference.events.find(each => each.name === name)
    if (!contents && !event) return null
    return {
        pos: word.from,
        end: word.to,
        create: () => {
            const known = event ?? describe(name, contents.split('\n')[1])
            return { dom: el('div.explained', contents && markdown(contents), known?.description && el('p', known.description)) }
        },
    }
}, { hoverTime: 350 })

const setSignature = StateEffect.define()
const signature = StateField.define({
    create: () => null,
    update: (shown, transaction) => transaction.effects.reduce((last, effect) => effect.is(setSignature) ? effect.value : last, shown),
    provide: field => showTooltip.from(field),
})

function signatureTip(help, pos) {
    const shown = help.signatures[help.activeSignature]
    const parts = shown.parameters.map((parameter, index) => [index ? ', ' : '', el(index === help.activeParameter ? 'b' : 'span', parameter.label)])
    const name = shown.label.slice(0, shown.label.indexOf('('))
    const known = describe(name, shown.label)
    return { pos, above: true, create: () => ({ dom: el('div.explained.signature', el('code', name, '(', parts, ')'), known?.description && el('p', known.description)) }) }
}

const helpWhileCalling = EditorView.updateListener.of(update => {
    if (!update.docChanged && !update.selectionSet) return
    const { view, state } = update
    clearTimeout(view.signatureTimer)
    const pos = state.selection.main.head
    const line = state.doc.lineAt(pos)
    if (!line.text.slice(0, pos - line.from).includes('(')) {
        if (state.field(signature)) view.signatureTimer = setTimeout(() => view.dispatch({ effects: setSignature.of(null) }))
        return
    }
    view.signatureTimer = setTimeout(async () => {
        const help = await post('/api/signature', question(state, pos)).catch(() => ({}))
        if (view.state.selection.main.head === pos) view.dispatch({ effects: setSignature.of(help.signatures ? signatureTip(help, pos) : null) })
    }, 150)
})

// ---- Problems

const check = (path, onProblems) => linter(async view => {
    const { doc } = view.state
    const { diagnostics } = await post('/api/diagnostics', { path, text: doc.toString() })
    onProblems(diagnostics)
    return diagnostics.map(found => {
        const line = view.state.doc.line(Math.min(Math.max(found.line, 1), view.state.doc.lines))
        const blanks = line.text.length - line.text.trimStart().length
        const from = Math.min(line.from + Math.max(found.column - 1, found.endColumn - found.column > 500 ? blanks : 0), line.to)
        const to = Math.min(line.from + found.endColumn - 1, line.to)
        // Errors of a single character are hard to see, and at a call they mark only the bracket. So the word is marked.
        const word = to - from <= 1 && (view.state.wordAt(from) ?? { from: Math.max(line.from, from - 1), to: Math.max(to, from) })
        return { from, to, ...(word && { from: word.from, to: word.to }), severity: found.severity, message: found.message }
    })
}, { delay: 400 })

// ---- The editor of one file

function languageOf(path) {
    if (isScript(path)) return [StreamLanguage.define(csharp), autocompletion({ override: [complete], activateOnTypingDelay: 60 }), explain, signature, helpWhileCalling]
    if (/\.uxml$/i.test(path)) return [xml({ elements: level.layout?.ui?.elements.map(name => ({ name })) }), autocompletion()]
    if (/\.svg$/i.test(path)) return [xml()]
    if (/\.uss$/i.test(path)) return [css()]
    if (/\.json$/i.test(path)) return [json()]
    return [markdownLanguage()]
}

export function makeState(path, text, { onChange, onSave, onTest, onProblems }) {
    const run = action => () => { action(); return true }
    return EditorState.create({
        doc: text,
        extensions: [
            Prec.highest(keymap.of([
                { key: 'Mod-s', run: run(onSave), preventDefault: true },
                { key: 'Mod-Enter', run: run(onTest) },
                { key: 'Mod-/', run: toggleComment },
            ])),
            lineNumbers(), foldGutter(), lintGutter(), highlightSpecialChars(), history(), drawSelection(), indentOnInput(), bracketMatching(),
            closeBrackets(), highlightActiveLine(), highlightActiveLineGutter(), highlightSelectionMatches(), indentUnit.of('    '),
            EditorState.tabSize.of(4), EditorView.lineWrapping, colours, check(path, onProblems), languageOf(path),
            keymap.of([...closeBracketsKeymap, ...defaultKeymap, ...searchKeymap, ...historyKeymap, ...foldKeymap, ...completionKeymap, ...lintKeymap, indentWithTab]),
            EditorView.updateListener.of(update => update.docChanged && onChange(update.state.doc.toString())),
            EditorView.contentAttributes.of({ 'aria-label': path }),
        ],
    })
}

export const makeView = parent => new EditorView({ parent })
export const checkNow = forceLinting
export { undoLast }

export function goTo(view, line, column = 1) {
    const found = view.state.doc.line(Math.min(Math.max(line, 1), view.state.doc.lines))
    view.dispatch({ selection: { anchor: Math.min(found.from + column - 1, found.to) }, scrollIntoView: true })
    view.focus()
}

// Inserts a text at the cursor. If it has several lines, it gets lines of its own.
export function insert(view, text) {
    const { main } = view.state.selection
    const line = view.state.doc.lineAt(main.head)
    const at = text.includes('\n') ? { from: line.text.trim() ? line.to : line.from, to: line.to } : { from: main.from, to: main.to }
    const added = text.includes('\n') && line.text.trim() ? `\n\n${text}` : text
    view.dispatch({ changes: { ...at, insert: added }, selection: { anchor: at.from + added.length } })
    view.focus()
}
