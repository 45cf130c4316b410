/**
 * Sound-alike matching of spoken names against stored ones: transcribed speech often misspells
 * names. Scores run from 0 to 1; each caller sets its own threshold.
 */

/** English spelling folded bluntly into sounds; the order matters. */
const SOUNDS: readonly (readonly [RegExp, string])[] = [
  [/[^a-z]/g, ''],
  [/^kn/, 'n'],
  [/^wr/, 'r'],
  [/^ps/, 's'],
  [/^gn/, 'n'],
  [/sch/g, 'sh'],
  [/tch/g, 'ch'],
  [/ph/g, 'f'],
  [/gh/g, ''],
  [/ck/g, 'k'],
  [/qu/g, 'kw'],
  [/x/g, 'ks'],
  [/z/g, 's'],
  [/c(?=[ei])/g, 's'],
  [/c/g, 'k'],
  [/[aeiouy]+/g, 'a'],
  [/(.)\1+/g, '$1'],
];

/** The sound key of a word. Different words often share one, so it never decides on its own. */
export function _fuzzKey(text: string): string {
  return SOUNDS.reduce((key, [sound, folded]) => key.replace(sound, folded), text.toLowerCase());
}

/** Names that only their spelling tells apart; each stands here once. */
const ONE_SOUND = `aaron arron, abby abbey abbie, adrian adrien, aidan aiden,
  alan allan allen, ally allie, anderson andersen, andy andi, ann anne, annabel annabelle,
  anthony antony, ashley ashleigh ashlee, barry barrie, billy billie, bobby bobbie, brett bret,
  brian bryan, bronwyn bronwen, brown browne, burke bourke, caitlin kaitlyn katelyn, carl karl,
  carly karly carley, carol carole, cath kath, catherine katherine kathryn cathryn katharine,
  cathy kathy, charlie charli charley, cheryl sheryl, chris kris, christie christy kristy kristie,
  christina kristina, christine kristine, claire clare, clark clarke, colin collin, connor conor,
  cook cooke, corey cory, danny danni, darryl daryl, davis davies, debbie debby, deborah debra,
  diane dianne, dixon dickson, dylan dillon, elizabeth elisabeth, elliot elliott, eric erik,
  ewan euan, frances francis, fraser frazer, gail gayle gale, gary garry, geoff jeff,
  geoffrey jeffrey, gerard gerrard, gerry jerry, gill jill, glen glenn, graham graeme grahame,
  gray grey, green greene, greg gregg, hansen hanson, hayes hays, hayley haley hailey haylee,
  hugh huw, ian iain, isabel isabelle isobel, jackie jacqui jacky, jamie jaimie, jared jarrod,
  jennifer jenifer, jenny jennie, jesse jessie, jo joe, jodie jody jodi, john jon,
  johnston johnstone, jonathan jonathon, karen karyn karin, kate cate, kelly kelley kellie,
  kerry kerrie kerri, kieran keiran, kim kym, kirsty kirstie, kylie kylee, lachlan lochlan,
  laurence lawrence, laurie lawrie, leanne lianne leeanne, lee leigh li, lesley leslie, lewis louis,
  lily lilly, lindsay lindsey, lynn lyn lynne, macdonald mcdonald, mackay mckay, mackenzie mckenzie,
  maclean mclean mcclean, maddie maddy, madeleine madeline, madison maddison, marcus markus,
  marie maree, mark marc, martin martyn, matthew mathew, matthews mathews,
  megan meghan meagan meaghan, meyer myer, michael micheal, miller millar,
  mohammed muhammad mohamed mohammad, natalie nathalie, neil neal, nicholas nicolas, nick nic,
  nicky nikki nicki, nielsen neilson nielson, obrien obryan, oneill oneil, payne paine,
  pearce pierce, peter peta, petersen peterson, philip phillip, phillips philips, rachel rachael,
  ray rae, reid reed read, renee rene, rhys reece, rick ric, riley reilly, robin robyn,
  rogers rodgers, ros roz, russell russel, sally sallie, sandy sandi, sara sarah, sean shaun shawn,
  shane shayne, sharon sharyn, sharp sharpe, shelley shelly, shepherd sheppard, smith smyth,
  sonia sonya, sophia sofia, sophie sofie, stacey stacy, stephanie stefanie, stephens stevens,
  stephenson stevenson, steven stephen, stuart stewart, sydney sidney, tania tanya, taylor tayla,
  teresa theresa, terry terri, thompson thomson, tony toni, tracey tracy, trudy trudi, tyler tyla,
  vicki vicky vickie, vivian vivien, white whyte, zac zach zack zak, zoe zoey`;

const SOUND_OF: ReadonlyMap<string, string> = new Map(
  ONE_SOUND.split(/,\s+/).flatMap((names) => names.split(/\s+/).map((name) => [name, names])),
);

/** Whether two lower-case names are one to the ear: whoever writes what was said has to guess. */
export function isHomophone(name: string, other: string): boolean {
  return name === other || (SOUND_OF.has(name) && SOUND_OF.get(name) === SOUND_OF.get(other));
}

/** The Levenshtein distance of two texts. */
function _lev(a: string, b: string): number {
  let previous = Array.from({ length: b.length + 1 }, (_, column) => column);
  for (let row = 1; row <= a.length; row++) {
    const current = [row];
    for (let column = 1; column <= b.length; column++) {
      const substituted = previous[column - 1]! + (a[row - 1] === b[column - 1] ? 0 : 1);
      current.push(Math.min(substituted, previous[column]! + 1, current[column - 1]! + 1));
    }
    previous = current;
  }
  return previous[b.length]!;
}

/** How alike two words are. */
export function _tokSim(a: string, b: string): number {
  if (!a || !b) return 0;
  if (a === b) return 1;
  const keyA = _fuzzKey(a);
  const keyB = _fuzzKey(b);
  if (keyA && keyA === keyB) return 0.92;

  const distance = _lev(a, b);
  const longer = Math.max(a.length, b.length);
  // A short word must be nearly right.
  if (longer <= 4 && distance > 1) return 0;
  let similarity = 1 - distance / longer;
  if (keyA && keyB) {
    const keySimilarity = 1 - _lev(keyA, keyB) / Math.max(keyA.length, keyB.length);
    similarity = Math.max(similarity, 0.9 * keySimilarity);
  }
  return similarity < 0.6 ? 0 : similarity;
}

/** How well a spoken name matches a stored one: every spoken word must find a home in it. */
export function nameScore(spoken: string, stored: string): number {
  const spokenWords = wordsOf(spoken);
  const storedWords = wordsOf(stored);
  if (!spokenWords.length || !storedWords.length) return 0;
  if (spokenWords.join(' ') === storedWords.join(' ')) return 1;

  const best = spokenWords.map((word) =>
    Math.max(...storedWords.map((candidate) => _tokSim(word, candidate))),
  );
  const average = best.reduce((sum, similarity) => sum + similarity, 0) / best.length;
  const hasAnchor = best.some((similarity) => similarity >= 0.99);
  return Math.min(1, average + (hasAnchor ? 0.06 : 0));
}

function wordsOf(name: string): string[] {
  return name.toLowerCase().match(/[a-z0-9]+/g) ?? [];
}
