import { file, get, post, remove } from './api.js'
import { dialog, el, icon, toast } from './dom.js'
import { change, entries, entryOf, folderOf, level, loadLevel } from './level.js'
import { markdown } from './reference.js'

// The panel of the assistant, which writes, changes, fixes and explains scripts. Its files replace the author's only after a
// click.

const BLANK = { mode: 'Blank', mod: 'Mods/Blank' }
const pause = ms => new Promise(resolve => setTimeout(resolve, ms))
const nameOf = path => path.split('/').pop().replace(/\.cs$/i, '').replaceAll('_', ' ').replace(/([a-z0-9])([A-Z])/g, '$1 $2').trim() || 'AI'
// Crypto.randomUUID would need TLS.
const newId = () => Array.from(crypto.getRandomValues(new Uint8Array(16)), byte => byte.toString(16).padStart(2, '0')).join('')
const isScript = path => /\.cs$/i.test(path)

// The kinds of requests that are offered, depending on the script that is open, if any.
function offers(entry, hasErrors) {
    const makes = level.layout.sections.map(section => ({
        op: 'create', kind: section.kind, label: `New ${section.noun}`, hint: `What shall the ${section.noun} do?`, button: 'Write it', ui: true,
    }))
    if (!entry) return makes
    return [
        hasErrors && { op: 'fix', label: 'Mend its errors', hint: 'Anything it should know?', button: 'Mend it', free: true },
        { op: 'tweak', label: `Change ${entry.name}`, hint: `What shall be different in ${entry.name}?`, button: 'Change it', ui: true },
        entry.files.some(name => /\.uxml$/i.test(name)) && { op: 'style', label: 'Change its looks', hint: 'What shall its screen look like?', button: 'Change it' },
        { op: 'explain', label: 'Explain it', hint: `What would you like to know about ${entry.name}?`, button: 'Explain it', free: true },
        ...makes,
    ].filter(Boolean)
}

// `editor` reads the text and the errors of the open file, and replaces its text. That returns false if the text couldn't be
// saved.
export function assistantPanel(editor, actions) {
    const kinds = el('div.offers', { role: 'radiogroup' }), steps = el('ul.steps'), answer = el('div.answer')
    const words = el('textarea', { rows: 5, maxLength: 4000, 'aria-label': 'What you want' })
    const screen = el('input', { type: 'checkbox' }), withScreen = el('label.screen', screen, 'with something on the screen')
    const send = el('button.primary', { onclick: () => ask() }), stop = el('button', { hidden: true }, 'Cancel')
    const earlier = new Map()  // the earlier requests for each script
    const taken = new WeakMap()  // the script that was created from an answer, by the answer's files
    let entry = null, chosen = null, wanted = null, busy = false  // wanted: what the author has clicked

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
        kinds.replaceChildren(...all.map(offer => el('button', { role: 'radio', offer, onclick: () => choose(wanted = offer) }, offer.label)))
        choose(all.find(offer => offer.op === wanted?.op && offer.kind === wanted.kind) ?? all[0])
    }

    function requestOf(offer) {
        const request = { op: offer.op, prompt: words.value.trim() }
        if (offer.ui && screen.checked) request.ui = true
        if (offer.op === 'create') return { ...request, kind: offer.kind }
        const code = editor.textOf(entry.path), errors = editor.errorsOf(entry.path)
        const recent = earlier.get(entry.id)?.slice(-10)
        return {
            ...request, path: entry.path, ...(code && { code }), ...(recent && { recent }),
            ...(offer.op === 'fix' && errors.length && { errors: errors.slice(0, 20).map(each => `${entry.path}(${each.line},${each.column}): ${each.message}`) }),
        }
    }

    const setBusy = now => { busy = now, send.disabled = now, stop.hidden = !now }

    // Sends a request, shows its progress, and returns the answer.
    async function run(request) {
        const id = newId(), where = `/api/ai?requestId=${id}`
        const stopped = new Promise(resolve => {
            stop.onclick = () => {
                remove(where).catch(() => {})  // fails if the game has gone, which doesn't matter
                resolve({ ok: false, error: 'ai_cancelled', message: 'The request was cancelled.' })
            }
        })
        answer.replaceChildren()
        steps.replaceChildren(el('li', 'Asking…'))
        setBusy(true)
        const ended = new AbortController()
        try {
            return await Promise.race([stopped, answerTo({ ...request, requestId: id }, where, ended.signal)])
        } catch (error) {
            return error.body?.message ? error.body : { ok: false, error: 'offline', message: error.message }
        } finally {
            ended.abort()
            steps.replaceChildren()
            setBusy(false)
        }
    }

    async function answerTo(request, where, ended) {
        await post('/api/ai', request)
        while (!ended.aborted) {
            const news = await get(where).catch(error => { if (error.status === 404 || error.status === 401) throw error })
            if (news?.steps.length && !ended.aborted) steps.replaceChildren(...news.steps.slice(-6).map(step => el('li', step.text)))
            if (news?.result) return news.result
            await pause(700)
        }
    }

    async function ask() {
        const offer = chosen, about = entry
        if (busy) return
        if (!offer.free && !words.value.trim()) return words.focus()
        const request = requestOf(offer), plain = request.prompt, answers = []
        for (let round = 1, last = offer.op !== 'create'; !last; round++) {
            const asked = await run({ op: 'clarify', kind: request.kind, prompt: plain, round, language: navigator.language.split('-')[0], answers })
            // If no questions can be asked, the script can still be written.
            if (['offline', 'ai_cancelled'].includes(asked.error)) return tell(asked)
            if (asked.questions) answers.push(...await answersTo(asked.questions))
            last = !asked.questions || asked.final
        }
        if (answers.length) request.prompt = `${plain}\n\nPlayer's choices:${answers.map(each => `\n- ${each.question} ${each.answer}`).join('')}`.slice(0, 4000)
        tell(await run(request), { ...request, prompt: plain }, about)
    }

    // Shows the assistant's questions, with the most likely answers chosen. The promise stays open if the author starts
    // another request instead.
    const answersTo = questions => new Promise(resolve => {
        const given = questions.map(question => ({ question: question.text, answer: question.choices[question.recommended ?? 0] }))
        answer.replaceChildren(
            ...questions.map((question, index) => {
                const pick = (text, button) => {
                    given[index].answer = text
                    for (const each of choices.children) each.setAttribute('aria-checked', String(each === button))
                }
                const choices = el('div.offers', { role: 'radiogroup', 'aria-label': question.text }, question.choices.map(text =>
                    el('button', { role: 'radio', 'aria-checked': String(text === given[index].answer), onclick: event => pick(text, event.currentTarget) }, text)))
                const own = el('input', { placeholder: 'or in your own words', maxLength: 120, 'aria-label': question.text, oninput: () => own.value.trim() && pick(own.value.trim()) })
                return el('div.question', el('p', question.text), choices, own)
            }),
            el('footer', el('button.primary', { onclick: () => resolve(given) }, 'Go on')))
    })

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
            wanted = null  // the author's next request is likely to change this script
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
        const find = () => loadLevel().then(() => entries().find(each => each.path === taken.get(edits)))
        let entry = await find()  // the script may exist since an earlier attempt, when its files couldn't be written
        if (!entry) {
            const made = await change({ action: 'create', kind, name: nameOf(script.path), template: BLANK[kind] })
            if (!made) return null
            taken.set(edits, made.path)
            entry = await find()
        }
        const from = script.path.replace(/\.cs$/i, '/')
        for (const edit of edits)
            if (edit !== script && edit.path.startsWith(from)) await file.write(folderOf(entry) + edit.path.slice(from.length), edit.code)
        await file.write(entry.path, script.code)
        // The game also starts new modes with three trucks. This fails while the level is tested, which doesn't matter.
        if (kind === 'mode') await post('/api/entry', { action: 'set', id: entry.id, field: 'aiTrucks', value: 3 })
        await actions.created(entry.path)
        return entry.path
    }

    async function takeChange({ edits }) {
        for (const edit of edits) if (!await editor.put(edit.path, edit.code)) return null
        return edits[0].path
    }

    return Object.assign(el('section.assistant', kinds, words, withScreen, el('footer', stop, send), steps, answer), { show, begin: () => words.focus() })
}
