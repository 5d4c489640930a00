// What the language model says in the tour script_assistant. It makes a mistake, and mends it once it is told.
const script = call => `public int Limit = 600;  // 5..900 Seconds to drive

void OnModeStart()
{
    Match.Play(1, Limit);
}

void OnSecond()
{
    Hud.Banner("WRITTEN FOR YOU", 2);
    if (${call} > 90) Match.WinRound(Trucks.Player, 1);
}
`;
const propose = code => [['propose_edit', {path: 'Level/Modes/SpeedRun.cs', code, summary: 'Reach 90 before the time is up.'}]];
const told = (question, text) => question.messages.at(-1).content.includes(text);

module.exports = [
  [['search_docs', {query: 'speed of a truck'}], ['list_events', {}]],
  propose(script('Trucks.Sped(Trucks.Player)')),
  question => told(question, "at: `if (Trucks.Sped(Trucks.Player) > 90)") ? propose(script('Trucks.Speed(Trucks.Player)')) : 500,
  question => {  // the next request
    const [, path, code] = question.messages[1].content.match(/<current_script path="(.*)">\n([^]*)\n<\/current_script>/);
    return [['propose_edit', {path, code: code.replace('WRITTEN FOR YOU', 'CHANGED FOR YOU'), summary: 'Another greeting.'}]];
  },
  'You win by driving faster than **90** before the time is up.',
];
