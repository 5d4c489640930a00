// The prepared answers of the language model for the tour script_assistant. It makes a mistake, and fixes it when it hears
// of it.
const script = speed => `public int Limit = 600;  // 5..900 Seconds to drive

void OnModeStart()
{
    Match.Play(1, Limit);
    UI.Show("hud");
}

int Kmh() { return (int)(${speed} * 3.6f); }

void OnSecond()
{
    Hud.Banner("WRITTEN FOR YOU", 2);
    if (Kmh() > 300) Match.WinRound(Trucks.Player, 1);
}
`;
const document = `<ui:UXML xmlns:ui="engine.ui">
    <Style src="hud.uss" />
    <ui:Label name="speed" text="{Kmh()} of 300" />
</ui:UXML>
`;
const sheet = '#speed { position: absolute; left: 18px; top: 130px; font-size: 34px; color: #FFBF13; }\n';

const propose = (path, code) => ['propose_edit', {path, code, summary: 'Reach 300 km/h before the time is up.'}];
const told = (question, text) => question.messages.some(({content}) => content?.includes(text));

module.exports = [
  'DONE',  // no questions about the level
  '{"questions":[{"text":"How fast wins?","choices":["100 km/h","300 km/h"],"recommended":0},{"text":"How long?","choices":["A minute","Ten minutes"],"recommended":1}]}',
  'DONE',
  '{"ready":true}',
  question => told(question, '<level>') && told(question, "Player's choices:\n- How fast wins? 300 km/h\n- How long? Ten minutes") ? [['search_docs', {query: 'speed of a truck'}], ['find_objects', {text: 'ramp'}]] : 500,
  [propose('Level/Modes/SpeedRun.cs', script('Trucks.Sped(Trucks.Player)'))],
  question => told(question, 'at: `int Kmh() { return (int)(Trucks.Sped(Trucks.Player) * 3.6f); }`') ? [
    propose('Level/Modes/SpeedRun.cs', script('Trucks.Speed(Trucks.Player)')),
    propose('Level/Modes/SpeedRun/hud.uxml', document), propose('Level/Modes/SpeedRun/hud.uss', sheet),
  ] : 500,
  question => {  // the player's next request
    const [, path, code] = question.messages[1].content.match(/<current_script path="(.*)">\n([^]*)\n<\/current_script>/);
    return [propose(path, code.replace('WRITTEN FOR YOU', 'CHANGED FOR YOU'))];
  },
  'You win by driving faster than **300** before the time is up.',
];
