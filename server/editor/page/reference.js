import { marked } from 'marked'
import DOMPurify from 'dompurify'
import { el, icon } from './dom.js'

// Everything that scripts can use. Completion, explanations and the help pages show it.
export const reference = { types: [], events: [], docs: [] }

export function markdown(text) {
    const shown = el('div.markdown')
    shown.innerHTML = DOMPurify.sanitize(marked.parse(text ?? ''))
    for (const link of shown.querySelectorAll('a[href^="http"]')) Object.assign(link, { target: '_blank', rel: 'noreferrer' })
    // "#saved-values" leads to the heading "Saved values".
    for (const link of shown.querySelectorAll('a[href^="#"]')) link.onclick = event => {
        event.preventDefault()
        const words = text => text.toLowerCase().match(/[a-z0-9]+/g).join('-')
        const headings = [...shown.querySelectorAll('h2, h3')]
        headings.find(each => `#${words(each.textContent)}` === link.getAttribute('href'))?.scrollIntoView()
    }
    return shown
}

const memberOf = (type, name) => type?.members.find(each => each.name === name)

// The description of a member, found by its name and the signature that completion and explanations return.
export function describe(name, signature) {
    for (const type of reference.types)
        for (const member of type.members)
            if (member.name === name && (!signature || signature.startsWith(member.signature) || member.returns === signature))
                if (member.description) return member
    return reference.types.find(type => type.name === name)
}

function memberRow(type, member, insert) {
    const text = member.static && !member.signature.includes('.') ? `${type.name}.${member.signature}` : member.signature
    return el('div.member', { id: `api-${type.name}.${member.name}` },
        el('code', { title: 'Click to put it into the script', onclick: () => insert(member.static ? `${type.name}.${member.name}` : member.name) }, text),
        member.readOnly && el('span.tag', 'read-only'),
        member.description && el('p', member.description),
        member.example && el('pre', member.example))
}

function typeCard(type, query, insert) {
    const matches = text => text.toLowerCase().includes(query)
    const all = !query || matches(type.name)
    const members = type.members.filter(member => all || matches(`${type.name}.${member.name}`) || matches(member.description))
    if (!all && !members.length) return null
    const card = el('details.type', { open: query.length > 1 },
        el('summary', el('b', type.name), type.description && el('span', type.description)))
    // Filled only when it is opened, since most never are.
    const fill = () => card.open && card.children.length === 1 && card.append(...members.map(member => memberRow(type, member, insert)))
    card.ontoggle = fill
    fill()
    return card
}

function eventCard(event, insert) {
    return el('div.member',
        el('code', { title: 'Click to put it into the script', onclick: () => insert(eventSource(event)) }, `void ${event.name}(${event.parameters})`),
        el('p', event.description))
}

export const eventSource = event => `void ${event.name}(${event.parameters})\n{\n    \n}\n`

// The help panel: the guide, calls and events, with one search for all of them.
export function helpPanel(insert) {
    const search = el('input', { type: 'search', placeholder: 'Search calls and events', 'aria-label': 'Search help' })
    const shown = el('div.pages')
    const find = query => ({
        events: reference.events.filter(event => !query || (event.name + event.description).toLowerCase().includes(query)),
        types: reference.types.map(type => typeCard(type, query, insert)).filter(Boolean)
    })
    const show = () => {
        // Removes the brackets, since a whole call may be pasted.
        const query = search.value.trim().toLowerCase().replace(/[(<].*/, '')
        let { events, types } = find(query)
        // Searches for the last part of "crate.AddComponent".
        if (!events.length && !types.length) ({ events, types } = find(query.split('.').pop()))
        shown.replaceChildren(
            ...(query ? [] : reference.docs.map(doc => el('details.type', el('summary', icon('book-open'), el('b', doc.title)), markdown(doc.markdown)))),
            ...(events.length ? [el('h3', 'What the game calls'), ...events.map(event => eventCard(event, insert))] : []),
            ...(types.length ? [el('h3', 'What a script can use'), ...types] : []),
            ...(events.length || types.length ? [] : [el('p', 'Nothing has that in its name or its text.')]))
    }
    search.oninput = show
    show()
    return Object.assign(el('section.help', search, shown), { refresh: show })
}

export { memberOf }
