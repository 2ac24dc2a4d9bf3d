import { activities, dropGame, putGame } from '../activities';
import { commentGate, postGameComment } from '../game-comments';
import type { MahjongAction, MahjongEvent, MahjongGame, MahjongHand, Seat } from '../game-records';
import { clampStrength, mahjongSkill } from '../strength';
import { actionChoices, hasCallOption } from './action-choices';
import { applyAction } from './apply-action';
import { botAction } from './bots';
import { dealHand, dealNext } from './deal';
import { mahjongEventLine, mahjongSituation, reactingServant } from './mahjong-text';
import { allSeats, rankSeats, seatAt, seatsAfter } from './seats';

/** The user's games of mahjong, by room: every new state is stored, and the other seats play on by themselves. */

interface Servant {
  readonly id: string;
  readonly name: string;
}

const userSeat: Seat = 0;
const botNames = ['도우미 하나', '도우미 둘', '도우미 셋'];
const startScore = 25_000;

const turnDelay = 700;
const overDelay = 4000;
const commentGap = 8000;
/** How often servants speak about an event. What is certain is said whatever else is being heard. */
const commentChances = { start: 1, win: 1, over: 1, riichi: 0.7, draw: 0.5 };

/** How much stronger the next opponents are after each rank. */
const rankGains = [1.5, 0.5, -0.5, -1];
const firstGames = 3;

const turns = new Map<string, ReturnType<typeof setTimeout>>();

function mahjongIn(room: string): MahjongGame | null {
  const game = activities.get()[room];
  return game?.kind === 'mahjong' ? game : null;
}

/** Begins a game with up to three servants; helpers take the free seats. */
export function startMahjong(room: string, servants: readonly Servant[]): void {
  const now = Date.now();
  const user = { id: 'user', name: '나', kind: 'user' as const };
  const seated = servants
    .slice(0, botNames.length)
    .map(({ id, name }) => ({ id, name, kind: 'servant' as const }));
  const bots = botNames
    .slice(0, botNames.length - seated.length)
    .map((name, at) => ({ id: `bot:${at}`, name, kind: 'bot' as const }));
  const game: MahjongGame = {
    kind: 'mahjong',
    players: [user, ...seated, ...bots].map((player) => ({ ...player, score: startScore })),
    firstDealer: Math.floor(Math.random() * 4),
    round: { wind: 0, kyoku: 0, honba: 0, sticks: 0 },
    hand: null,
    last: null,
    over: false,
    startedAt: now,
    at: now,
    strength: mahjongSkill.get().strength,
    hands: 0,
  };
  putGame(room, dealHand(game, Math.random));
  announce(room, { kind: 'start' });
  playOn(room);
}

/** Does what the user chose; false when that isn't possible now. */
export function userAct(room: string, action: MahjongAction): boolean {
  const game = mahjongIn(room);
  if (!game) return false;
  const after = applyAction(game, userSeat, action);
  if (after === game) return false;
  commit(room, game, after);
  return true;
}

/** Whether everybody waits for the user to call a discard or to let it pass. */
export const userCanCall = (game: MahjongGame): boolean =>
  hasCallOption(actionChoices(game, userSeat));

/** Deals the next hand, once the last one's result was looked at. */
export function nextRound(room: string): void {
  const game = mahjongIn(room);
  const next = game && dealNext(game, Math.random);
  if (!next || next === game) return;
  putGame(room, next);
  playOn(room);
}

/** Begins anew with the same servants. */
export function againMahjong(room: string): void {
  const servants = mahjongIn(room)?.players.filter(({ kind }) => kind === 'servant');
  if (servants) startMahjong(room, servants);
}

export function closeMahjong(room: string): void {
  stopTurn(room);
  dropGame(room);
}

/** Goes on with a game that was stored, such as after a reload. */
export const resumeMahjong = (room: string): void => playOn(room);

function stopTurn(room: string): void {
  clearTimeout(turns.get(room));
  turns.delete(room);
}

function commit(room: string, before: MahjongGame, after: MahjongGame): void {
  putGame(room, after);
  for (const seat of allSeats) {
    const declared = (game: MahjongGame) => (game.hand?.seats[seat]?.riichi ?? 0) > 0;
    if (declared(after) && !declared(before)) announce(room, { kind: 'riichi', seat });
  }
  if (after.hand?.phase === 'end' && after.last) {
    const { last: result } = after;
    announce(room, result.kind === 'draw' ? { kind: 'draw' } : { kind: 'win', result });
  }
  if (after.over) {
    rate(room, after);
    setTimeout(() => {
      if (mahjongIn(room)?.over) announce(room, { kind: 'over' });
    }, overDelay);
  }
  playOn(room);
}

/** Answers a discard for the other seats at once, and plays the turn that nobody has to think about after a pause. */
function playOn(room: string): void {
  stopTurn(room);
  const game = mahjongIn(room);
  if (!game?.hand || game.over) return;
  const { hand } = game;
  if (hand.phase === 'call') {
    const answered = seatsAfter(userSeat).reduce(answerFor, game);
    if (answered !== game) commit(room, game, answered);
  } else if (hand.phase === 'discard' && (hand.turn !== userSeat || isForced(game, hand))) {
    turns.set(
      room,
      setTimeout(() => playTurn(room), turnDelay),
    );
  }
}

function answerFor(game: MahjongGame, seat: Seat): MahjongGame {
  if (game.hand?.phase !== 'call' || game.hand.claims[seat] !== null) return game;
  const after = applyAction(game, seat, botAction(game, seat, game.strength, Math.random));
  return after === game ? applyAction(game, seat, { t: 'pass' }) : after;
}

/** In riichi the user can only throw what was drawn, unless it wins or makes a kan. */
function isForced(game: MahjongGame, hand: MahjongHand): boolean {
  if (hand.drawn === null || seatAt(hand, userSeat).riichi === 0) return false;
  const { tsumo, ankan } = actionChoices(game, userSeat);
  return !tsumo && ankan.length === 0;
}

function playTurn(room: string): void {
  const game = mahjongIn(room);
  if (!game?.hand || game.hand.phase !== 'discard') return;
  const { turn, drawn } = game.hand;
  if (turn === userSeat) {
    if (drawn !== null) userAct(room, { t: 'discard', tile: drawn, riichi: false });
    return;
  }
  const played = applyAction(game, turn, botAction(game, turn, game.strength, Math.random));
  const [tile] = actionChoices(game, turn).discard;
  const after =
    played === game && tile !== undefined
      ? applyAction(game, turn, { t: 'discard', tile, riichi: false })
      : played;
  if (after !== game) commit(room, game, after);
}

/** The next opponents are as strong as the user's rank asks for; the first games count double. */
function rate(room: string, game: MahjongGame): void {
  if (game.rated) return;
  const gain = rankGains[rankSeats(game).indexOf(userSeat)] ?? 0;
  mahjongSkill.set(({ strength, games }) => {
    const next = clampStrength(strength + gain * (games < firstGames ? 2 : 1));
    return { strength: Math.round(next * 10) / 10, games: games + 1 };
  });
  putGame(room, { ...game, rated: true });
}

/** Lets the servant whom an event concerns speak of it. */
function announce(room: string, event: MahjongEvent): void {
  const game = mahjongIn(room);
  const chance = commentChances[event.kind];
  const isCertain = chance === 1;
  if (!game || (!isCertain && Math.random() > chance)) return;
  if (!commentGate(room, isCertain, commentGap)) return;
  const seat = reactingServant(game, event, Math.random);
  const servant = seat === null ? undefined : game.players[seat];
  if (!servant) return;
  const situation = () => {
    const now = mahjongIn(room);
    if (now?.startedAt !== game.startedAt) throw new Error('That game was left.');
    return `${mahjongSituation(now, servant.id)}\n${mahjongEventLine(now, event, seat)}`;
  };
  void postGameComment(room, servant.id, situation, isCertain);
}
