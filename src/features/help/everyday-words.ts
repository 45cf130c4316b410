/**
 * Everyday words that look like a slip of a word that the guide knows (books and boots, close and clone),
 * and are none.
 */
export const EVERYDAY_WORDS: ReadonlySet<string> = new Set(
  `
    abort accent addressed advise agree agrees aiding alter appeal backs baked balanced bands
    barked barks being bills blank blanks boats books boost boring bounce broke brought browse
    browsed browses built calculates cancer cared cares casing casts cease ceasing chance chances
    charger charges charmed chart chased chases cheat cheek chose chunk clash clear cleat click
    close clothed coast coats coded codes compete competed completes compute computed computes
    concert conform contract contracts copes crash crate created dated deduce deletes derive
    deriving described diving doubled drift dripped drivel driven driver drone dropper drown
    duplicated dying eater employed employer enabled estimate estimates expert fifth figured filed
    fined finishes fires fiver fixes forget freed fried frost generated given grant grate grave
    grind gutting halve handy hangs hears heart hided hires horse housed include includes insect
    inventor invert invited keeps kinds known lacked lager lagging laser latex lathe latter layer
    leaking leaning leash least leaved leaving ledge lending licensed licenses likes lined linen
    liner links listed lived liver lives loading locker lockers logic loose maker manage managed
    manages marker market meant measured messed messing misled misses mistaken moaning monkey mouth
    moves movie moving mulch named nearby neatly newer nodes noses noted officer older opener owned
    owning packing paging paint palace paling papers parsing parting party pasta paste patrol
    pavers paving payed payment payments peace phoned picks placed plain plane planes plank planner
    plant planted plate plates players playing plays plugs point postal prayers praying prays price
    prices promoted prone properly purchased quite quota quotas quoted races ranged rated raves
    reaches reacted realm received receiver recovery refuse registration relay remainder reminded
    removed render rending rends repent replaced reply resent resort restored retaining reward
    roads routed routs ruining ruins sacred sales saying scanner scare scheduled scheduler score
    screed seeks seems serve serves settling sexes shade shake shame shape shared sharp shock shoes
    shops shore shots shown sitting skill slack slave slaves slope slows smart snack sneak space
    spade spark spend spending spends spill spite spoon sport spout spring stack stall starch stare
    stared stark starred stars starter startled starved stated states statue stays steak stick
    stiff stile stitch stole stone stored storm story stove strike strip striped strips strive
    stuck stuffy suite swore tacking tacks taken taker taking talks tanks teams telly theme these
    thick thing thinks threw tiger tiler timed times tipped tolls topped trace tracing traded
    trades trapped trick trunk twine tying typed unload updated users viewer wades waits waked
    wakes warrant waves white whole wiper wipes wired worded world writer
  `
    .trim()
    .split(/\s+/),
);
