import { get, post, put } from './api.js'
import { el, icon, toast } from './dom.js'
import { change, entryOf, level } from './level.js'

// The panel with the open script's settings: its public fields, and the settings that the level stores for it.
export function propertiesPanel() {
    const panel = el('section.properties')
    let shownPath = ''

    const show = async path => {
        shownPath = path ?? ''
        const entry = entryOf(path)
        if (!entry) return panel.replaceChildren(el('p.muted', 'Open a game mode or a mod to see its settings.'))
        let found
        try {
            found = await get(`/api/properties?path=${encodeURIComponent(entry.path)}`)
        } catch (error) {
            return panel.replaceChildren(el('p.muted', error.message))
        }
        if (shownPath !== path || panel.contains(document.activeElement)) return
        panel.replaceChildren(...levelSettings(entry), ...rows(found, entry.path),
            !found.properties?.length && el('p.muted', 'Its public fields are its settings. Write "public int Laps = 3;  // 1..10 Laps per race" to make one.') || '')
    }

    // Shows the panel again after a change, or after one that was refused. `show` doesn't touch a field with the focus, so
    // the focus is removed first.
    const showAgain = () => {
        if (panel.contains(document.activeElement)) document.activeElement.blur()
        return show(shownPath)
    }

    const set = async (path, field, value) => {
        const answer = await put('/api/properties', { path, field, value }).catch(error => ({ error: error.message }))
        if (answer.error) toast(answer.error, 'error')
        showAgain()
    }

    // Waits until the player picks an object in the game. A second click on the button cancels that.
    const pick = async (path, field, button) => {
        if (button.classList.contains('waiting')) return post('/api/pick', { cancel: true }).catch(() => {})
        const title = button.title
        button.classList.add('waiting')
        Object.assign(button, { title: 'Pick nothing' }).replaceChildren(icon('x'))
        toast('Click an object in the game\'s level editor.')
        const answer = await post('/api/pick', { path, field }).catch(error => ({ error: error.message }))
        if (answer.error) toast(answer.error, 'error')
        button.classList.remove('waiting')
        Object.assign(button, { title }).replaceChildren(icon('target'))
        showAgain()
    }

    const levelSettings = entry => {
        const group = level.map.groups.find(each => each.kind === entry.kind)
        return group.settings.map(setting => {
            const value = entry.settings[setting.field]
            const save = event => change({ action: 'set', id: entry.id, field: setting.field, value: event.target.value }).then(showAgain)
            const input = setting.kind === 'int'
                ? el('input', { type: 'number', min: setting.min, max: setting.max, value, onchange: save })
                : el('select', { onchange: save }, setting.choices.map(choice => el('option', { value: choice.value, selected: choice.value === value }, choice.label)))
            return el('label.row', el('span', setting.label), input, setting.help && el('small', setting.help))
        })
    }

    const choices = (list, value, save) => {
        const options = all => all.map(each => el('option', { value: each.value, selected: each.value === value }, each.label))
        const groups = Map.groupBy(list, each => each.group ?? '')
        return el('select', { onchange: event => save(event.target.value) }, el('option', { value: '' }, '—'),
            groups.size > 1 ? [...groups].map(([label, all]) => el('optgroup', { label }, options(all))) : options(list))
    }

    const rows = (found, path) => (found.properties ?? []).map(each => {
        const save = value => set(path, each.field, value)
        const saveInput = event => save(event.target.value)
        const range = each.ranged ? { min: each.min, max: each.max } : {}
        const inputs = {
            int: () => el('input', { type: 'number', step: 1, ...range, value: each.value, onchange: saveInput }),
            float: () => el('input', { type: 'number', step: 'any', ...range, value: each.value, onchange: saveInput }),
            bool: () => el('input', { type: 'checkbox', checked: each.value === '1', onchange: event => save(event.target.checked ? '1' : '0') }),
            text: () => el('input', { value: each.value, onchange: saveInput }),
            color: () => el('input', { type: 'color', value: each.value.slice(0, 7), onchange: event => save(event.target.value.toUpperCase() + (each.value.slice(7) || 'FF')) }),
            prefab: () => choices(found.prefabs, each.value, save),
            object: () => el('span.pick', choices(found.objects, each.value, save), pickButton(path, each.field)),
            objectList: () => el('span.pick', el('span', each.items.map(item => el('button.item', { title: 'Take it out', onclick: () => save(each.items.filter(other => other !== item).map(other => other.value)) }, item.label, icon('x')))), pickButton(path, each.field)),
        }
        // A click on a label presses its first button, which would take the first object out of a list.
        return el(each.kind === 'objectList' ? 'div' : 'label', { className: each.filled ? 'row' : 'row missing' }, el('span', each.label, !each.filled && el('em', 'choose one')), inputs[each.kind](), each.help && el('small', each.help))
    })

    const pickButton = (path, field) => el('button.plain', { type: 'button', title: 'Pick it in the game', onclick: event => { event.preventDefault(); pick(path, field, event.currentTarget) } }, icon('target'))

    return Object.assign(panel, { show })
}
