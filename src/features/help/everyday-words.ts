/**
 * Everyday words that look like a slip of a word that the guide knows (books and boots, close and clone),
 * and are none.
 */
export const EVERYDAY_WORDS: ReadonlySet<string> = new Set(
  `
    abort accent addressed advise agree agrees aiding alter appeal backs baked balanced bands
    barked barks being bills blank blanks boats books boost boring bounce broke brought browse
    browsed browses built calculates cancer cared cares casing casts cease ceasing chance chances
    charges charmed chart chased chases cheat cheek chose chunk clash clear click close clothed
    coast coats coded codes compete competed completes compute computed computes concert conform
    contract contracts copes crash created dated deduce deletes derive deriving described diving
    doubled drift dripped drivel driven driver drown duplicated dying eater employed employer
    enabled estimate estimates expert fifth figured filed fined finishes fires fiver fixes forget
    freed fried generated given grant grave grind halve handy hangs hears heart hided hires horse
    housed include includes insect inventor invert invited kinds known lacked lager laser latter
    layer leaning least leaved leaving lending licensed licenses likes lined links listed lived
    liver lives loading logic loose maker manage managed manages marker market meant measured
    messed messing misled misses mistaken moaning monkey mouth moves movie moving named nearby
    neatly newer nodes noses noted officer older owned owning packing paging paint palace papers
    parsing party paste payed payment payments peace phoned picks placed plain plane planes plant
    planted plate plates players playing plays plugs point postal prayers praying prays price
    prices promoted prone properly purchased quite quota quotas quoted races ranged rated raves
    reaches reacted realm received receiver recovery refuse registration relay remainder reminded
    removed render rending rends repent replaced reply resent resort restored retaining reward
    roads routed routs ruining ruins sacred sales saying scanner scare scheduled scheduler score
    seeks seems serve serves settling sexes shade shake shame shape shared sharp shock shoes shops
    shots shown sitting skill slave slaves slope slows smart snack sneak space spend spending
    spends spill spite sport spout spring stack stall stare stared stark starred stars starter
    startled starved stated states stays stick stiff stole stone stored storm story strike strip
    strips strive stuck suite swore tacking tacks taken taker taking talks tanks teams theme these
    thick thinks threw tiger timed times trace tracing traded trades trapped trick trunk tying
    typed unload updated users viewer wades waits waked wakes warrant waves white whole wipes
    wired worded world writer
  `
    .trim()
    .split(/\s+/),
);
