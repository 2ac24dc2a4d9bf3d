import { framesWhileThinking, playMatch, playRated } from './chess-trials';
import { averageRank, mixedHand, oneSuitHand, timeOfDecisions, timeOfWin } from './mahjong-trials';

type Trials = Readonly<Record<string, () => string | Promise<string>>>;

/** How well the servants play, and whether they follow the user. `npm run bench -- games` runs these in pages. */
export const strengthTrials: Trials = {
  'chess, the servant of a user at 3': () => playRated(3),
  'chess, the servant of a user at 8': () => playRated(8),
  'chess, 3 against 0': () => playMatch(3, 0),
  'chess, 5 against 3': () => playMatch(5, 3),
  'chess, 8 against 5': () => playMatch(8, 5),
  'chess, 12 against 8': () => playMatch(12, 8),
  'mahjong, 0 against three at 5': () => averageRank(0, 5),
  'mahjong, 5 against three at 5': () => averageRank(5, 5),
  'mahjong, 12 against three at 5': () => averageRank(12, 5),
  'mahjong, 20 against three at 5': () => averageRank(20, 5),
  'mahjong, 5 against three at random': () => averageRank(5, null),
};

/** What the games cost the page that they are played in. */
export const speedTrials: Trials = {
  'a bot’s discard from mixed hands': () => timeOfDecisions(mixedHand),
  'a bot’s discard from hands of one suit': () => timeOfDecisions(oneSuitHand),
  'a win with many readings': timeOfWin,
  'while the chess engine thinks': framesWhileThinking,
};
