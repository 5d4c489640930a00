const {look, until, expect} = require('./tester')

look(async game => {
    const variables = await until('the variables', async () => { const now = await game.ask('/game-config'); return now.colour && now })
    expect(variables.colour === 'blue' && variables.speed === '2', 'an override wins')

    const tools = (await game.ask('/debug-tools')).filter(tool => tool.category === 'From afar').map(tool => tool.name)
    expect(tools.join() === 'Give 1000,Give 50000,Slow', `two buttons and a slider, not ${tools}`)
    const cash = async () => (await game.ask('/databases/parse?type=Profile'))[0]._cash
    const before = await cash()
    await game.ask('/debug-tools', {name: 'Give 50000'})
    await until('the money', async () => await cash() !== before)

    const {classes, heap} = await game.ask('/memory/snapshot')
    expect(classes.some(({count, bytes}) => count > 100 && bytes > 10_000) && heap.used > 1e6, 'the heap is shown by class')
    await game.ask('/run-test', 'expect text "Nobody" 1')
    const failed = await until('a failure', async () => (await game.ask('/run-test/status')).steps[0])
    expect(failed.ui.selectables.length > 0 && failed.error.includes('There is'), 'a failed step says what was there')
    await game.ask('/run-test/resolve?directive=stop', '')
})
