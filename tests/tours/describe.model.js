// The prepared answers of the language model for the tour describe: it looks at the level, asks the player, makes a mistake
// and fixes it.
const path = 'Level/Modes/FlipDuel.cs';
const script = field => `// Whoever lands enough combos first wins.
public int Goal = 3;  // 1..10 Combos to land
public bool Boosts = true;  // A push after each of them
public Colour Shade = new Colour(1, 0.77f, 0.24f);  // Of the score
Dictionary<SceneObject, int> landed = new Dictionary<SceneObject, int>();

void OnModeStart() {
    foreach (var truck in Trucks.All) landed.Add(truck, 0);
    Match.Play(1, 120);
    UI.Show("hud");
}

string Score() { return landed[Trucks.Player] + " / " + ${field}; }

void OnComboLanded(SceneObject truck, int multiplier, int score) {
    landed[truck]++;
    if (Boosts) Trucks.Boost(truck, 5);
    if (landed[truck] >= Goal) Match.WinRound(truck, 100);
}
`;
const panel = `<UXML>
  <Style src="hud.uss" />
  <Stack name="panel" direction="row"><Icon icon="rotate-ccw" /><Label text="COMBOS {Score()}" class="font-title" /></Stack>
</UXML>
`;
const sheet = `#panel { position: absolute; left: 50%; bottom: 40px; margin-left: -150px; width: 300px; padding: 10px 20px; border-radius: 12px; background-color: rgba(14, 16, 20, 0.85); }
Label { font-size: 34px; margin-left: 12px; }
`;
const questions = {
  en: [['How many combos win?', ['The first three', 'Most in two minutes']], ['Who drives along?', ['Three computers', 'Nobody']]],
  ar: [['كم حركة متتالية تكفي للفوز؟', ['أول ثلاث حركات', 'الأكثر خلال دقيقتين']], ['من يقود معك؟', ['ثلاث شاحنات آلية', 'لا أحد']]],
};
const summary = {en: 'Land three combos before the others do.', ar: 'نفّذ ثلاث حركات متتالية قبل الآخرين.'};
let language;
const said = question => question.messages.map(each => each.content).join('\n');

module.exports = [
  question => said(question).includes('"spawn"') ? [['find_objects', {type: 'spawn'}]] : 500,
  question => {
    language = said(question).match(/player's language: (\w+)/)[1];
    if (!said(question).includes('<lookup q="find_objects type=spawn">')) return 500;
    return JSON.stringify({questions: questions[language].map(([text, choices]) => ({text, choices, recommended: 0}))});
  },
  'DONE',
  // The player's answer must be in the question.
  question => said(question).includes(questions[language][1][0] + ' ' + questions[language][1][1][1]) ? '{"ready":true}' : 500,
  [['propose_edit', {path, code: script('Gaol')}]],
  [['propose_edit', {path, code: script('Goal')}], ['propose_edit', {path: 'Level/Modes/FlipDuel/hud.uss', code: sheet}]],
  () => [['propose_edit', {path: 'Level/Modes/FlipDuel/hud.uxml', code: panel, summary: summary[language], notes: 'Combos of each truck are counted in landed.'}]],
  '{"set":{"Goal":5,"Boosts":false}}',
];
