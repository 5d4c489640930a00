// Sends requests to the game: directly if the game itself shows this page, otherwise through the service with which both are
// paired.
export const isHosted = document.documentElement.dataset.ideMode === 'hosted'

export const LEFT = 203  // the status of an answer that comes from the service, since the game can't be reached

const SESSION = 'script-editor-session'
export const connection = Object.assign(new EventTarget(), { alive: true })

export class ApiError extends Error {
    constructor(message, status, body) {
        super(message)
        Object.assign(this, { status, body })
    }
}

function setAlive(alive) {
    if (connection.alive === alive) return
    connection.alive = alive
    connection.dispatchEvent(new Event('change'))
}

async function send(method, path, body, signal) {
    const headers = {}
    if (body !== undefined) headers['Content-Type'] = 'application/json'
    if (isHosted) headers['X-Session'] = localStorage.getItem(SESSION) ?? ''
    let response
    try {
        response = await fetch(path, { method, headers, signal, body: body === undefined ? undefined : JSON.stringify(body) })
    } catch (error) {
        if (error.name !== 'AbortError') setAlive(false)
        throw error.name === 'AbortError' ? error : new ApiError('The game can\'t be reached.', 0)
    }
    const answer = await response.json().catch(() => ({}))
    setAlive(![LEFT, 502].includes(response.status))
    if (response.status === 401) connection.dispatchEvent(new Event('unpaired'))
    if (response.status === LEFT && method !== 'GET') throw new ApiError('The game can\'t be reached. It gets this when it is back, even if you close this page.', LEFT)
    if (!response.ok) throw new ApiError(answer.error ?? `The game answered ${response.status}.`, response.status, answer)
    return answer
}

export const get = (path, signal) => send('GET', path, undefined, signal)
export const post = (path, body, signal) => send('POST', path, body, signal)
export const put = (path, body) => send('PUT', path, body)
export const remove = path => send('DELETE', path)

// Like post, but also throws if the game answers with an error, which has the status 200.
export async function tell(path, body) {
    const answer = await post(path, body)
    if (answer.error) throw new ApiError(answer.error, 200, answer)
    return answer
}

export async function pair(code) {
    const { session } = await post('/pair', { code })
    localStorage.setItem(SESSION, session)
}

export const wasPaired = () => localStorage.getItem(SESSION) !== null

export const file = {
    read: async path => (await get(`/api/file?path=${encodeURIComponent(path)}`)).content,
    write: (path, content) => put('/api/file', { path, content }),
    rename: (path, newPath) => post('/api/rename', { path, newPath }),
    make: path => post('/api/file', { path, type: 'file' }),
    remove: path => remove(`/api/file?path=${encodeURIComponent(path)}`),
}
