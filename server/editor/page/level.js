import { get, tell, file } from './api.js'
import { ask, confirm, dialog, el, icon, toast } from './dom.js'
import { markdown } from './reference.js'

// The scripts of the open level, as the game has sent them.
export const level = { map: null, layout: null }

const entryCall = async request => {
    const answer = await tell('/api/entry', request)
    if (answer.level) level.map = answer.level
    return answer
}
export const loadLevel = () => entryCall({ action: 'level' })
export const entries = () => level.map?.groups.flatMap(group => group.entries.map(entry => ({ ...entry, kind: group.kind }))) ?? []
export const folderOf = entry => entry.path.replace(/\.cs$/i, '/')
export const entryOf = path => entries().find(entry => path === entry.path || path?.startsWith(folderOf(entry)))

// A unique key for a file. It differs from the keys of other levels' files, and doesn't change when the script is renamed.
export function keyOf(path) {
    const entry = entryOf(path)
    return entry ? entry.id + (path === entry.path ? '' : `/${path.slice(folderOf(entry).length)}`) : path
}

// The file that has this key now; undefined: no script of this level has it.
export function pathOf(key) {
    const entry = entries().find(({ id }) => key === id || key.startsWith(`${id}/`))
    return entry && (key === entry.id ? entry.path : folderOf(entry) + key.slice(entry.id.length + 1))
}

export async function change(request) {
    try {
        return await entryCall(request)
    } catch (error) {
        if (error.body?.level) level.map = error.body.level
        toast(error.message, 'error')
        return null
    }
}

// ---- New scripts and files

function card(item, choose) {
    return el('button.card', { onclick: () => choose(item) }, icon(item.icon ?? 'file-code'), el('b', item.title), el('span', item.description))
}

async function preview(item) {
    const whole = await get(`/api/library/item?source=${item.source}&id=${encodeURIComponent(item.id)}`)
    return dialog(item.title, close => {
        const name = el('input', { value: item.title, 'aria-label': 'Name' })
        const make = event => { event.preventDefault(); close(name.value.trim() || item.title) }
        return [el('p', item.description), el('pre.source', whole.files[0]?.content ?? ''),
            el('form.ask', { onsubmit: make }, el('label', 'Name', name), el('footer', el('button.primary', { type: 'submit' }, 'Create')))]
    })
}

// Lets the author choose a template, creates the script, and returns its path.
export async function createEntry(kind) {
    const section = level.layout.sections.find(each => each.kind === kind)
    const { sources } = await get('/api/library/sources')
    const chosen = await dialog(`New ${section.noun}`, close => {
        const cards = el('div.cards'), tabs = el('nav.tabs')
        const show = async source => {
            for (const tab of tabs.children) tab.classList.toggle('on', tab.dataset.id === source.id)
            cards.replaceChildren(el('p.muted', 'Loading…'))
            try {
                const { items } = await get(`/api/library/list?source=${source.id}`)
                const fitting = items.filter(item => item.kind === kind)
                cards.replaceChildren(...fitting.length ? fitting.map(item => card(item, close)) : [el('p.muted', 'There is nothing here yet.')])
            } catch (error) {
                cards.replaceChildren(el('p.muted', error.message))
            }
        }
        const offered = sources.filter(source => source.id !== 'api')
        tabs.append(...offered.map(source => el('button', { 'data-id': source.id, title: source.description, onclick: () => show(source) }, icon(source.icon), source.title)))
        show(offered[0])
        return [el('p', section.description), tabs, cards]
    })
    const name = chosen && await preview(chosen)
    if (!name) return null
    const isTemplate = chosen.source === 'templates'
    const made = await change(isTemplate
        ? { action: 'create', kind, name, template: chosen.id.slice(chosen.id.indexOf('/') + 1) }
        : { action: 'add', source: chosen.source, item: chosen.id, kind, name })
    await loadLevel()
    return made?.path
}

// Creates a further file that belongs to a script.
export async function createFile(entry) {
    const roles = level.layout.roles.filter(role => role.id !== 'script')
    const role = await dialog(`New file for ${entry.name}`, close =>
        el('div.cards', roles.map(each => el('button.card', { onclick: () => close(each) }, icon(each.icon), el('b', each.label), el('span', each.extension)))))
    const name = role && await ask('Name of the file', { label: 'Name', value: role.newName, button: 'Create' })
    if (!name) return null
    const stem = name.endsWith(role.extension) ? name.slice(0, -role.extension.length) : name
    const pathOf = role => folderOf(entry) + role.folder + stem + role.extension, path = pathOf(role)
    const start = async role => {
        await file.make(pathOf(role))
        await file.write(pathOf(role), role.starter.replaceAll('{name}', stem))
    }
    try {
        await start(role)
        const style = roles.find(each => each.extension === '.uss')
        const needsStyle = style && role !== style && role.starter.includes(`{name}${style.extension}`)
        if (needsStyle && !await file.read(pathOf(style)).then(() => true, () => false)) await start(style)
    } catch (error) {
        toast(error.message, 'error')
        return null
    }
    return path
}

// The menu for such a file.
async function fileMenu(path, actions) {
    const name = path.split('/').pop(), folder = path.slice(0, -name.length)
    const choice = await dialog(name, close => el('div.choices',
        el('button', { onclick: () => close('rename') }, icon('file-code'), 'Rename'),
        el('button.danger', { onclick: () => close('remove') }, icon('x'), 'Remove')))
    try {
        if (choice === 'rename') {
            const ending = name.slice(name.lastIndexOf('.')), stem = name.slice(0, -ending.length)
            const now = await ask('Rename', { label: 'Name', value: stem, button: 'Rename' })
            if (now && now !== stem) await actions.renameFile(path, folder + now.replace(new RegExp(`\\${ending}$`, 'i'), '') + ending)
        }
        if (choice === 'remove' && await confirm(`Remove ${name}?`, 'Its text is lost.', 'Remove')) await actions.removeFile(path)
    } catch (error) {
        toast(error.message, 'error')
    }
}

// ---- The list of scripts

const STATES = { running: 'running', off: 'off', blocked: 'can\'t run yet', notUsed: 'not used', on: 'ready' }

async function menu(entry, actions) {
    const mods = entries().filter(each => each.kind === 'mod').length
    const choice = await dialog(entry.name, close => [
        ...entry.blocked.map(each => el('p.trouble', icon('alert'), each.message)),
        el('div.choices',
            entry.kind === 'mode' && !entry.plays && el('button', { onclick: () => close('default') }, icon('trophy'), 'Make it the mode that plays'),
            entry.kind === 'mod' && entry.index > 0 && el('button', { onclick: () => close(-1) }, icon('up'), 'Run it earlier than the mod before'),
            entry.kind === 'mod' && entry.index < mods - 1 && el('button', { onclick: () => close(1) }, icon('down'), 'Run it later than the next mod'),
            entry.update > 0 && el('button', { onclick: () => close('update') }, icon('up'), `Update to version ${entry.update}`),
            el('button', { onclick: () => close('rename') }, icon('file-code'), 'Rename'),
            el('button', { onclick: () => close('file') }, icon('plus'), 'Add a file: a HUD, a style, data, a picture'),
            el('button.danger', { onclick: () => close('delete') }, icon('x'), 'Remove from the level'))])
    if (typeof choice === 'number') await change({ action: 'move', id: entry.id, to: entry.index + choice })
    if (choice === 'default') await change({ action: 'default', id: entry.id })
    if (choice === 'update' && await confirm(`Update ${entry.name}?`, 'Its script and its files are replaced. Your settings are kept.', 'Update'))
        if (await change({ action: 'update', id: entry.id })) return actions.moved(entry, entry.path)
    if (choice === 'file') return actions.created(await createFile(entry))
    if (choice === 'rename') {
        const name = await ask('Rename', { label: 'Name', value: entry.name, button: 'Rename' })
        const renamed = name && await change({ action: 'rename', path: entry.path, name })
        if (renamed) actions.moved(entry, renamed.path)
    }
    if (choice === 'delete' && await confirm(`Remove ${entry.name}?`, 'It stays on this device as a draft: + offers it again.', 'Remove'))
        if (await change({ action: 'delete', path: entry.path })) actions.removed(entry)
    await loadLevel().catch(() => {})
    actions.refresh()
}

function row(entry, active, actions) {
    const toggle = el('input', {
        type: 'checkbox', checked: entry.enabled, title: entry.enabled ? 'Switch it off' : 'Switch it on', 'aria-label': `${entry.name} is on`,
        onclick: event => event.stopPropagation(),
        onchange: async event => { await change({ action: 'set', id: entry.id, enabled: event.target.checked }); actions.refresh() },
    })
    const isOpen = active && (active === entry.path || active.startsWith(folderOf(entry)))
    const files = isOpen && entry.files.map(name => {
        const path = folderOf(entry) + name
        return el('div', { className: path === active ? 'file on' : 'file' },
            el('button.name', { onclick: () => actions.open(path) }, icon(/\.svg$/i.test(name) ? 'image' : 'file'), name),
            el('button.plain', { title: `More about ${name}`, onclick: () => fileMenu(path, actions) }, icon('more')))
    })
    const state = entry.blocked[0]?.message ?? (entry.notUsedIn ? `not used in ${entry.notUsedIn}` : STATES[entry.state])
    return el('li', { className: isOpen ? 'open' : '' },
        el('div', { className: `entry is-${entry.state} ${active === entry.path ? 'on' : ''}` },
            el('button.name', { onclick: () => actions.open(entry.path), title: state }, el('i.dot'), el('span', entry.name), entry.plays && level.map.groups[0].entries.length > 1 && el('span.tag', 'plays')),
            toggle,
            el('button.plain', { title: `More about ${entry.name}`, onclick: () => menu(entry, actions) }, icon('more'))),
        files)
}

export function levelPanel(active, actions) {
    if (!level.map) return el('p.muted', 'Open a level in the game\'s level editor.')
    return level.layout.sections.map(section => {
        const group = level.map.groups.find(each => each.kind === section.kind)
        const make = async () => {
            const path = await createEntry(section.kind)
            actions.refresh()
            actions.created(path)
        }
        return el('section', { 'data-kind': section.kind },
            el('header', icon(section.icon), el('h2', section.title), el('button.plain', { title: `New ${section.noun}`, onclick: make }, icon('plus'))),
            group?.entries.length
                ? el('ul', group.entries.map(entry => row({ ...entry, kind: section.kind }, active, actions)))
                : el('button.empty', { onclick: make }, `New ${section.noun}…`))
    })
}

// The page that is shown while no file is open.
export function welcome(actions) {
    const { branding, sections } = level.layout
    return el('div.welcome', el('h1', branding.title), el('p.tagline', branding.tagline), markdown(branding.welcome),
        el('div.starts', sections.map(section => el('button.primary', {
            onclick: async () => { const path = await createEntry(section.kind); actions.refresh(); actions.created(path) },
        }, icon(section.icon), `New ${section.noun}`)),
            el('button', { onclick: actions.describe }, icon('wand'), 'Say what you want')))
}
