// The prepared answers of the language model for the tour describe_mod. Its mod compiles, but contains an endless loop. When
// it hears of that, it fixes it.
const path = 'Level/Mods/Honk.cs', folder = 'Level/Mods/Honk/';
const script = step => `// Counts the seconds for everybody.
int seconds = 0;

void OnModeStart() { UI.Show("hud"); }

void OnSecond() {
    int next = seconds;
    while (next <= seconds) next${step};
    seconds = next;
}
`;
const panel = '<UXML><Style src="hud.uss" /><Label name="count" text="DRIVING FOR {seconds}" class="font-title" /></UXML>';
const sheet = '#count { position: absolute; left: 24px; bottom: 250px; font-size: 34px; }';
const style = (looks, summary) => JSON.stringify({files: [{path: folder + 'hud.uss', code: sheet.replace('34px;', looks)}], summary});

module.exports = [
  'DONE',
  '{"questions":[{"text":"What shall be counted?","choices":["All seconds","Those in the air"],"recommended":0}]}',
  'DONE',
  question => JSON.stringify(question.messages).includes('counted? Those at the wheel') ? '{"ready":true}' : 500,
  [['propose_edit', {path, code: script('--'), summary: 'Counts your seconds.'}], ['propose_edit', {path: folder + 'hud.uss', code: sheet}],
    ['propose_edit', {path: folder + 'hud.uxml', code: panel}]],
  question => JSON.stringify(question.messages).includes('OnSecond') ? [['propose_edit', {path, code: script('++'), summary: 'It ends its count now.'}]] : 500,
  style('60px;', 'Large, as you said.'),
  // Its own last change must be in the question.
  question => JSON.stringify(question.messages).includes('60px;') ? style('60px; color: #FFC53D;', 'Large and golden.') : 500,
];
