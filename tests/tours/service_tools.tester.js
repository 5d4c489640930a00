const fs = require('node:fs')
const {dirname} = require('node:path')
const {look, until, expect} = require('./tester')

look(async game => {
    const variables = await until('the variables', async () => { const now = await game.ask('/game-config'); return now.colour && now })
    expect(variables.colour === 'blue' && variables.speed === '2', 'an override wins')

    const tools = (await game.ask('/debug-tools')).filter(tool => tool.category === 'From afar').map(tool => tool.name)
    expect(tools.join() === 'Count {laps} laps,Give 1000,Give 50000,Laps,More,Note,Slow', `three buttons, two numbers, a text and a slider, not ${tools}`)
    const toolNamed = async name => (await game.ask('/debug-tools')).find(tool => tool.name === name)
    await game.ask('/debug-tools', {name: 'Laps', value: 5})
    expect((await toolNamed('Laps')).value === 5, 'a number has no limits')
    await game.ask('/debug-tools', {name: 'Count {laps} laps'})
    await until('the result of a script', async () => (await toolNamed('Count {laps} laps')).result?.startsWith('2000'))
    const cash = async () => (await game.ask('/databases/parse?type=Profile')).records[0]._cash
    const before = await cash()
    await game.ask('/debug-tools', {name: 'Give 50000'})
    await until('the money', async () => await cash() !== before)
    await until('what came of it', async () => (await toolNamed('Give 50000')).result?.startsWith('ok'))

    // Waits for a goal that is defined without code, collects more evidence without a new build, and runs lines of script
    // once.
    await game.ask('/run-test?language=tour', 'await goal rich 30\nreport "By rule" "Look"\nexpect report "By rule" "managed version version.json" "managed a sum a_sum.json" "managed settings settings.zip"')
    await until('the evidence', async () => { const run = await game.ask('/run-test/status'); expect(!run.stuck, run.stuck?.reason); return run.state === 'passed' })
    const said = `${dirname(process.env.GRAVELMAW_QA_REPORTS)}/scripts/Twice.jsonl`
    await until('what a script said', () => fs.existsSync(said) && fs.readFileSync(said, 'utf8').includes('42'))

    const {classes, heap} = await game.ask('/memory/snapshot')
    // Sanitizers replace the memory allocator, so there are no figures about it.
    const hasHeap = process.env.preset === 'release'
    expect(classes.some(({count, bytes}) => count > 100 && bytes > 10_000) && (!hasHeap || heap.used > 1e6), 'the heap is shown by class')
    const kept = await game.ask('/memory/snapshot', '')
    let text = ''
    for (let part; !part?.eof;) {
        part = await game.ask(`/memory/download?name=${kept.name}&offset=${text.length}`)
        text += Buffer.from(part.content, 'base64').toString('latin1')
    }
    expect(JSON.parse(text).objects.length > 1000, 'a kept one has each object')
    await game.ask('/memory/delete', {name: kept.name})
    expect((await game.ask('/memory/list')).length === 0, 'it is gone')
    await game.ask('/run-test?language=tour', 'expect text "Nobody" 1')
    const {stuck, lines} = await until('a failure', async () => { const run = await game.ask('/run-test/status'); return run.stuck && run })
    expect(stuck.ui.selectables.length > 0 && stuck.locators.length > 0 && lines[0].error.includes('There is'), 'a failed line says what was there')
    await until('a picture that stands still', async () => (await game.ask('/run-test/status')).screen_static_ms >= 0)
    await game.ask('/run-test/resolve?directive=abort', '')

    // An open list also shows tools that appear later. The tour checks that.
    await game.ask('/run-test?language=tour', 'press F2\nrelease F2\nexpect text "Give 50000"')
    await until('the board', async () => (await game.ask('/run-test/status')).state === 'passed')
    const own = `${dirname(process.env.GRAVELMAW_QA_REPORTS)}/config.json`
    const config = JSON.parse(fs.readFileSync(own, 'utf8'))
    config.debugTools.push({id: 'late', name: 'A late tool for {who}', category: 'From afar', script: 'wait 0', params: [{key: 'who', label: 'Who', type: 'string', default: 'Ben'}]})
    fs.writeFileSync(own, JSON.stringify(config))
    await until('a late tool', async () => (await game.ask('/debug-tools')).some(tool => tool.name === 'A late tool for {who}'))
})
