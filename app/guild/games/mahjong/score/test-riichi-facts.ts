/**
 * Facts of the game that others have published, for tests: what a hand is worth, what is paid for it and how far
 * it is from waiting.
 */

/**
 * Concealed tiles without the winning one | melds (c run, p triplet, k open kan, a concealed kan) | winning tile,
 * by ron or tsumo | round and seat wind | extras | han/fu, "-" where it wasn't published, and the payments.
 * 0 han is a yakuman.
 *
 * The letter in front is the source:
 * T  replays of the Tenhou server, kept as test data by the Python package `mahjong`
 *    (MIT, github.com/MahjongRepository/mahjong, `tests/hand_calculating/`)
 * P  other test data there
 * W  riichi.wiki, "Fu", 15 March 2014
 * M  docs.rs/crate/mahc
 * K  github.com/kekimmo/mah-eval, read-me
 * S  mj-station.net/question/pointpracticeex2
 * N  note.com/kai_mahjong, nd0115db7af94 and n4c32b3023ade
 * E  European Mahjong Association, Riichi rules 2016, section 4.3: the text gives yaku and payments; tiles that
 *    fit were filled in
 */
export const publishedHands = `
T  2244456799p | k4444z | 2p r | E S | dora 3s 3z | 6/50
T  678s11m12345p666z | | 3p t | E S | | -/40
T  234789m1234566p | | 6p r | E S | | -/30
T  678s3455789p555z | | 5p t | E S | | -/40
T  2399s123456m456p | | 1s r | E S | | 1/30
T  11123789s11z | p666s | 1s r | S E | dora 4z | 4/40
T  1233p567s | p666z p777z | 3p r | E S | | 2/30
T  1236778p678s456m | | 7p r | E S | riichi | 1/40
T  5699m | k7777z p111m c678m | 7m r | E S | | 3/40
T  22888m66z | c123m p777m | 2m r | E S | | 2/30
T  6778s345m999p222z | | 7s t | E W | | 1/40
T  3344557789s345m | | 7s t | E S | | 2/30
T  12667788p22z | c123p | 3p r | E W | | 2/30
T  1233456789m345s | | 3m r | E S | | 2/40
T  1156s | c123s p777s p888s | 4s t | E S | | 5/30
T  13789s55777z | c123s | 2s r | E S | | 4/40
T  6777889p555z | c345p | 7p r | E S | | 3/30
T  567p33555s77z | a4444s | 3s r | E S | riichi | 1/60
P  1112456678p | a9999p | 3p r | E S | | 6/70
P  123s22m55566677z | | 7z r | E S | | 0/50 32000
P  111444s333m4455p | | 5p t | E S | | 0/50 16000 8000 8000
P  1122334455667z | | 7z r | E S | | 0/25 32000
W  456m11z22z | a1111s a7777z | 1z r | S S | | 1/110 3600
M  777z111z234234p1p | | 1p r | E E | | 7/50 18000
K  123p789m444m6s | p777z | 6s t | E W | | 1/40 700 400 400
S  234m234s68s666p88m | | 7s r | E S | riichi | 2/40 2600
N  789s123m44m23p | a5555s | 4p r | E S | riichi | -/50
N  888s123m99m22p | p777z | 9m r | E S | | -/40
N  22s34m | c456s c345p c678p | 5m r | E S | | -/30
E  12345678s234m55p | | 9s t | E S | riichi | 5/- 4000 2000 2000
E  12345678s234m55p | | 9s r | E S | riichi | 4/30 7700
E  12345678s234m55p | | 9s r | E E | riichi | 4/30 11600
E  45678s55p234m | c123s | 9s r | E S | dora 6s | 2/30 2000
`;

/**
 * Han, then for each fu: tsumo from a non-dealer / from the dealer / ron by a non-dealer / ron by the dealer;
 * 0 can't occur. A dealer's tsumo costs each payer the second number.
 *
 * Source: docs.rs/crate/riichi_hand/0.5.0, `points_table.csv`.
 */
export const publishedPayments = `
1  30:300/500/1000/1500 40:400/700/1300/2000 50:400/800/1600/2400 60:500/1000/2000/2900 70:600/1200/2300/3400 80:700/1300/2600/3900 90:800/1500/2900/4400 100:800/1600/3200/4800 110:900/1800/3600/5300
2  20:400/700/0/0 25:0/0/1600/2400 30:500/1000/2000/2900 40:700/1300/2600/3900 50:800/1600/3200/4800 60:1000/2000/3900/5800 70:1200/2300/4500/6800 80:1300/2600/5200/7700 90:1500/2900/5800/8700 100:1600/3200/6400/9600 110:1800/3600/7100/10600
3  20:700/1300/0/0 25:800/1600/3200/4800 30:1000/2000/3900/5800 40:1300/2600/5200/7700 50:1600/3200/6400/9600 60:2000/3900/7700/11600 70:2000/4000/8000/12000
4  20:1300/2600/0/0 25:1600/3200/6400/9600 30:2000/3900/7700/11600 40:2000/4000/8000/12000
`;

/**
 * Source: the Python package `mahjong`, `tests/tests_shanten.py`. `standard` leaves out seven pairs and thirteen
 * orphans; the others stand with their number of melds.
 */
export const publishedShanten = {
  standard: {
    '111234567s11p567m': -1,
    '111345677s11p567m': 0,
    '111345677s15p567m': 1,
    '11134567s15p1578m': 2,
    '113456s1358p1358m': 3,
    '1589s13588p1358m1z': 4,
    '159s13588p1358m12z': 5,
    '1589s258p1358m123z': 6,
    '159s17p359m123567z': 7,
  },
  whole: [
    ['4566677s1367p8m12z', 0, 2],
    ['14s3356p3678m2567z', 0, 4],
    ['1111222235555m1z', 0, 0],
    ['68s567p', 3, 0],
    ['88s', 4, -1],
  ],
} as const;

/**
 * Every hand of one suit: how many of 14 tiles are complete, and how many of 13 tiles wait for one kind, two and
 * so on. Source: mahjong-lurker.xyz, "tinitu-combination".
 */
export const publishedSuitHands = {
  complete: 13_277,
  waiting: [14_193, 14_493, 6_739, 2_948, 1_335, 392, 79, 16, 1],
};

/**
 * The share of deals of 13 tiles at each shanten from 0, in percent, of 100 million. Source: mahjong.ara.black,
 * "haipai".
 */
export const publishedDeals = [0.008, 0.62, 9.32, 36.17, 39.9, 13.15, 0.84];
