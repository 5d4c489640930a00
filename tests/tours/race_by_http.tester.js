const fs = require('node:fs')
const {look, until, expect} = require('./tester')

look(async game => {
    const ended = async () => { const run = await game.ask('/run-test/status'); return run.state !== 'running' && run }
    await game.ask('/run-test?language=tour&timeout=3600', fs.readFileSync(`${__dirname}/won_race.tour`, 'utf8'))
    const race = await until('the end of the race', ended)
    const report = await (await game.fetchIt('/run-test/report')).text()
    fs.writeFileSync(`${game.pictures}/report.md`, report)
    expect(race.state === 'passed', `the race is won: ${report}`)
    expect(fs.existsSync(race.lines.at(-1).picture), 'its end has a picture')

    // A failed step tells what it looked for, and what was there instead.
    await game.ask('/run-test?language=tour&timeout=60', 'tap "Sell the truck"')
    const {state, lines: [step]} = await until('a failure', ended)
    expect(state === 'stuck' && step.text.includes('Sell the truck') && /There is .*[A-Z]/.test(step.error), `it says what was there: ${step.error}`)
    expect(fs.existsSync(step.picture) && fs.existsSync(step.hierarchy), 'with a picture, and all that stood there')
    fs.copyFileSync(step.picture, `${game.pictures}/failed_step.jpg`)
    console.log(step.error)
    await game.ask('/run-test/resolve?directive=abort', '')

    // So does a step that takes too long.
    await game.ask('/run-test?language=tour&timeout=2', 'wait 0\nexpect text "Sell the truck" 600')
    const late = await until('the end of its time', ended)
    expect(late.state === 'timeout' && late.lines.length === 2 && late.lines[1].error, `it says what was open: ${JSON.stringify(late)}`)
    expect(fs.existsSync(late.lines[1].picture), 'and how it looked')
    fs.copyFileSync(late.lines[1].picture, `${game.pictures}/late_step.jpg`)

    for (const action of [
        {action: 'twofingerswipe', direction: 'up', distance: 0.1}, {action: 'rotate', degrees: 45, fingerDistance: 0.3},
        {action: 'keys', text: 'q 1'}, {action: 'waitframerate', fps: 20}, {action: 'exists', text: 'Nobody'}, {action: 'randomclick'},
    ]) expect((await game.ask('/action', action)).ok, action.action)
})
