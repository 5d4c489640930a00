import { file, get, post, remove } from './api.js'
import { dialog, el, icon, toast } from './dom.js'
import { change, entries, entryOf, folderOf, level, loadLevel } from './level.js'
import { markdown } from './reference.js'

// Scripts from words: the game's assistant writes, changes, mends and explains. Its files are taken over only when the author says so.

const BLANK = { mode: 'Blank', mod: 'Mods/Blank' }
const pause = ms => new Promise(resolve => setTimeout(resolve, ms))
const nameOf = path => path.split('/').pop().replace(/\.cs$/i, '').replaceAll('_', ' ').replace(/([a-z0-9])([A-Z])/g, '$1 $2').trim() || 'AI'
const isScript = path => /\.cs$/i.test(path)

// What can be asked for, with `entry` open or none.
function offers(entry, hasErrors) {
    const makes = level.layout.sections.map(section => ({
        op: 'create', kind: section.kind, label: `New ${section.noun}`, hint: `What shall the ${section.noun} do?`, button: 'Write it', ui: true,
    }))
    if (!entry) return makes
    return [
        hasErrors && { op: 'fix', label: 'Mend its errors', hint: 'Anything it should know?', button: 'Mend it', free: true },
        { op: 'tweak', label: `Change ${entry.name}`, hint: `What shall be different in ${entry.name}?`, button: 'Change it', ui: true },
        { op: 'explain', label: 'Explain it', hint: `What would you like to know about ${entry.name}?`, button: 'Explain it', free: true },
        ...makes,
    ].filter(Boolean)
}

// `editor` gives the text and the errors of an open file, and puts a new text into one.
export function assistantPanel(editor, actions) {
    const kinds = el('div.offers', { role: 'radiogroup' }), steps = el('ul.steps'), answer = el('div.answer')
    const words = el('textarea', { rows: 5, maxLength: 4000, 'aria-label': 'What you want' })
    const screen = el('input', { type: 'checkbox' }), withScreen = el('label.screen', screen, 'with something on the screen')
    const send = el('button.primary', { onclick: () => ask() }), stop = el('button', { hidden: true }, 'Cancel')
    const earlier = new Map()  // by script: what was asked for before
    let entry = null, chosen = null, busy = false

    const choose = offer => {
        chosen = offer
        for (const each of kinds.children) each.setAttribute('aria-checked', String(each.offer.label === offer.label))
        words.placeholder = offer.hint
        send.textContent = offer.button
        withScreen.hidden = !offer.ui
    }
    const show = path => {
        entry = entryOf(path) ?? null
        const all = offers(entry, entry && editor.errorsOf(entry.path).length > 0)
        kinds.replaceChildren(...all.map(offer => el('button', { role: 'radio', offer, onclick: () => choose(offer) }, offer.label)))
        choose(all.find(offer => offer.op === chosen?.op && offer.kind === chosen.kind) ?? all[0])
    }

    function requestOf(offer) {
        const request = { requestId: crypto.randomUUID(), op: offer.op, prompt: words.value.trim() }
        if (offer.ui && screen.checked) request.ui = true
        if (offer.op === 'create') return { ...request, kind: offer.kind }
        const code = editor.textOf(entry.path), errors = editor.errorsOf(entry.path)
        const recent = earlier.get(entry.id)?.slice(-10)
        return {
            ...request, path: entry.path, ...(code && { code }), ...(recent && { recent }),
            ...(offer.op === 'fix' && errors.length && { errors: errors.slice(0, 20).map(each => `${entry.path}(${each.line},${each.column}): ${each.message}`) }),
        }
    }

    async function ask() {
        const offer = chosen, about = entry
        if (busy) return
        if (!offer.free && !words.value.trim()) return words.focus()
        const request = requestOf(offer), where = `/api/ai?requestId=${request.requestId}`
        const setBusy = now => { busy = now, send.disabled = now, stop.hidden = !now }
        stop.onclick = () => remove(where).catch(() => {})
        answer.replaceChildren()
        steps.replaceChildren(el('li', 'Asking…'))
        setBusy(true)
        try {
            await post('/api/ai', request)
            for (;;) {
                const news = await get(where).catch(error => { if (error.status === 404 || error.status === 401) throw error })
                if (news?.steps.length) steps.replaceChildren(...news.steps.slice(-6).map(step => el('li', step.text)))
                if (news?.result) { tell(news.result, request, about); break }
                await pause(700)
            }
        } catch (error) {
            answer.replaceChildren(el('p.trouble', error.body?.message ?? error.message))
        }
        steps.replaceChildren()
        setBusy(false)
    }

    function tell(result, request, about) {
        if (!result.ok) return answer.replaceChildren(el('p.trouble', result.message))
        if (request.op === 'explain') return answer.replaceChildren(markdown(result.explanation))
        const take = el('button.primary', { onclick: async () => {
            take.disabled = true
            const path = await (request.op === 'create' ? takeNew(result, request.kind) : takeChange(result)).catch(error => toast(error.message, 'error'))
            take.disabled = false
            if (!path) return
            const { id } = entryOf(path) ?? about
            earlier.set(id, [...earlier.get(id) ?? [], { op: request.op, prompt: request.prompt || request.op, summary: result.summary }])
            answer.replaceChildren(el('p', icon('check'), 'It is in your level. Test it!'))
            words.value = ''
            chosen = null  // what comes next is a change
            show(path)
        } }, icon('check'), 'Take it')
        answer.replaceChildren(
            el('p', result.summary),
            el('div.choices', result.edits.map(edit => el('button', { onclick: () => dialog(edit.path.split('/').pop(), () => el('pre.source', edit.code)) },
                icon(isScript(edit.path) ? 'file-code' : 'file'), edit.path.split('/').pop(), !edit.compiles && el('span.trouble', `${edit.diagnostics.length} to mend`)))),
            el('footer', el('button', { onclick: () => answer.replaceChildren() }, 'Leave it'), take))
    }

    async function takeNew({ edits }, kind) {
        const script = edits.find(edit => isScript(edit.path))
        if (!script) throw new Error('There is no script in it.')
        const made = await change({ action: 'create', kind, name: nameOf(script.path), template: BLANK[kind] })
        if (!made) return null
        await loadLevel()
        const entry = entries().find(each => each.path === made.path), from = script.path.replace(/\.cs$/i, '/')
        for (const edit of edits)
            if (edit !== script && edit.path.startsWith(from)) await file.write(folderOf(entry) + edit.path.slice(from.length), edit.code)
        await file.write(made.path, script.code)
        if (kind === 'mode') await change({ action: 'set', id: entry.id, field: 'aiTrucks', value: 3 })  // as the game does it
        await actions.created(made.path)
        return made.path
    }

    async function takeChange({ edits }) {
        for (const edit of edits) await editor.put(edit.path, edit.code)
        return edits[0].path
    }

    return Object.assign(el('section.assistant', kinds, words, withScreen, el('footer', stop, send), steps, answer), { show })
}
