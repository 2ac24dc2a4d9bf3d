import type {
  ActionChoices,
  MahjongAction,
  MahjongDiscard,
  MahjongGame,
  MahjongHand,
  MahjongMeld,
  MahjongSeat,
  Seat,
  TileId,
  TileKind,
} from '../game-records';
import {
  actionChoices,
  hasCallOption,
  kuikaeKinds,
  mostIndicators,
  riichiStick,
  without,
} from './action-choices';
import { allSeats, nextSeat, seatAt, seatsAfter } from './seats';
import { settleDraw, settleWin } from './settle';
import { sortTiles, tileKind } from './tiles';

const pass: MahjongAction = { t: 'pass' };

type Discard = Extract<MahjongAction, { t: 'discard' }>;

/** The game after a seat's action; the very same record when the seat may not do that now. */
export function applyAction(game: MahjongGame, seat: Seat, action: MahjongAction): MahjongGame {
  const { hand } = game;
  const choices = actionChoices(game, seat);
  if (!hand || !isChoice(choices, action)) return game;
  const touched = { ...game, at: Date.now() };
  switch (action.t) {
    case 'discard':
      return discardTile(touched, hand, action);
    case 'tsumo':
      return hand.drawn === null ? game : settleWin(touched, seat, hand.drawn, null);
    case 'ankan':
    case 'shouminkan':
      return declareKan(touched, hand, action);
    case 'ron':
    case 'pon':
    case 'daiminkan':
    case 'chi':
    case 'pass':
      return answerDiscard(touched, hand, seat, action, choices.ron);
  }
}

function isChoice(choices: ActionChoices, action: MahjongAction): boolean {
  switch (action.t) {
    case 'discard':
      return choices[action.riichi ? 'riichi' : 'discard'].includes(action.tile);
    case 'ankan':
    case 'shouminkan':
      return choices[action.t].includes(action.kind);
    case 'chi':
      return choices.chi.some((pair) => pair.join() === action.tiles.join());
    case 'pass':
      return hasCallOption(choices);
    case 'tsumo':
    case 'ron':
    case 'pon':
    case 'daiminkan':
      return choices[action.t];
  }
}

function withSeat(hand: MahjongHand, seat: Seat, change: Partial<MahjongSeat>): MahjongHand {
  return { ...hand, seats: hand.seats.with(seat, { ...seatAt(hand, seat), ...change }) };
}

/** A call or a kan ends everybody's chance of a win right after riichi. */
const afterCall = (hand: MahjongHand): MahjongHand => ({
  ...hand,
  called: true,
  seats: hand.seats.map((seat) => ({ ...seat, ippatsu: false })),
});

function discardTile(game: MahjongGame, hand: MahjongHand, { tile, riichi }: Discard): MahjongGame {
  const { turn, drawn, called } = hand;
  const seat = seatAt(hand, turn);
  const thrown: MahjongDiscard = {
    tile,
    ...(riichi && { riichi }),
    ...(tile === drawn && { tsumogiri: true }),
  };
  const isFirst = !called && seat.discards.length === 0;
  const asked = {
    ...game,
    hand: {
      ...withSeat(hand, turn, {
        hand: without(seat.hand, [tile]),
        discards: [...seat.discards, thrown],
        ippatsu: riichi,
        furiten: seat.lockedFuriten && seat.furiten,
        ...(riichi && { riichi: isFirst ? 2 : 1 }),
      }),
      drawn: null,
      kuikae: [],
      phase: 'call' as const,
      discard: { seat: turn, tile },
      claims: [],
    },
    ...(riichi && {
      round: { ...game.round, sticks: game.round.sticks + 1 },
      players: game.players.map((player, at) =>
        at === turn ? { ...player, score: player.score - riichiStick } : player,
      ),
    }),
  };
  const claims = allSeats.map((other) =>
    hasCallOption(actionChoices(asked, other)) ? null : pass,
  );
  return resolveClaims(asked, { ...asked.hand, claims });
}

function declareKan(
  game: MahjongGame,
  hand: MahjongHand,
  { t, kind }: { readonly t: 'ankan' | 'shouminkan'; readonly kind: TileKind },
): MahjongGame {
  const { turn } = hand;
  const { hand: held, melds } = seatAt(hand, turn);
  const tiles = held.filter((tile) => tileKind(tile) === kind);
  const kan: MahjongMeld = { type: 'ankan', tiles, from: null, called: null };
  const changed = withSeat(hand, turn, {
    hand: without(held, tiles),
    melds:
      t === 'ankan'
        ? [...melds, kan]
        : melds.map((meld) =>
            meld.type === 'pon' && tileKind(meld.tiles[0] ?? 0) === kind
              ? { ...meld, type: t, tiles: [...meld.tiles, ...tiles] }
              : meld,
          ),
  });
  return { ...game, hand: drawReplacement(afterCall(changed), turn) };
}

/** Whoever lets a win pass can't win by ron until its next discard; in riichi, until the hand ends. */
function answerDiscard(
  game: MahjongGame,
  hand: MahjongHand,
  seat: Seat,
  action: MahjongAction,
  couldWin: boolean,
): MahjongGame {
  const isRiichi = seatAt(hand, seat).riichi > 0;
  const missed = isRiichi ? { lockedFuriten: true } : { furiten: true };
  const answered = couldWin && action.t !== 'ron' ? withSeat(hand, seat, missed) : hand;
  return resolveClaims(game, { ...answered, claims: hand.claims.with(seat, action) });
}

/** Once all have answered: a win goes before pon and kan, these before chi, and among equals turn order decides. */
function resolveClaims(game: MahjongGame, hand: MahjongHand): MahjongGame {
  const asked = { ...game, hand };
  const { discard, claims, wall } = hand;
  if (!discard || claims.some((claim) => !claim)) return asked;

  const answers = seatsAfter(discard.seat).map((seat) => ({ seat, claim: claims[seat] ?? pass }));
  const firstOf = (...types: MahjongAction['t'][]) =>
    answers.find(({ claim }) => types.includes(claim.t));
  const win = firstOf('ron');
  if (win) return settleWin(asked, win.seat, discard.tile, discard.seat);
  const call = firstOf('pon', 'daiminkan') ?? firstOf('chi');
  if (call) return { ...game, hand: callTile(hand, discard, call.seat, call.claim) };
  return wall.length > 0
    ? { ...game, hand: drawTile(hand, nextSeat(discard.seat)) }
    : settleDraw(asked);
}

function callTile(
  hand: MahjongHand,
  { seat: from, tile: called }: { readonly seat: Seat; readonly tile: TileId },
  caller: Seat,
  claim: MahjongAction,
): MahjongHand {
  const { discards } = seatAt(hand, from);
  const { hand: held, melds } = seatAt(hand, caller);
  const type = claim.t === 'chi' || claim.t === 'daiminkan' ? claim.t : 'pon';
  const same = held.filter((tile) => tileKind(tile) === tileKind(called));
  const taken = claim.t === 'chi' ? claim.tiles : same.slice(0, type === 'pon' ? 2 : 3);
  const tiles = type === 'chi' ? sortTiles([...taken, called]) : [...taken, called];

  const marked = withSeat(hand, from, {
    discards: discards.map((thrown) =>
      thrown.tile === called ? { ...thrown, taken: true } : thrown,
    ),
  });
  const laid = withSeat(afterCall(marked), caller, {
    hand: without(held, taken),
    melds: [...melds, { type, tiles, from, called }],
  });
  if (type === 'daiminkan') return drawReplacement(laid, caller);
  return {
    ...laid,
    ...turnOf(caller),
    drawn: null,
    via: 'call',
    kuikae: kuikaeKinds(tileKind(called), taken),
  };
}

const turnOf = (turn: Seat) =>
  ({ turn, phase: 'discard', discard: null, claims: [], kuikae: [] }) as const;

function takeTile(hand: MahjongHand, seat: Seat, drawn: TileId): MahjongHand {
  const { hand: held } = seatAt(hand, seat);
  return {
    ...withSeat(hand, seat, { hand: sortTiles([...held, drawn]) }),
    ...turnOf(seat),
    drawn,
  };
}

function drawTile(hand: MahjongHand, seat: Seat): MahjongHand {
  const [drawn = 0, ...wall] = hand.wall;
  return { ...takeTile(hand, seat, drawn), wall, via: 'draw' };
}

/** After a kan: the dead wall gives its first tile and takes the wall's last, and shows one more indicator. */
function drawReplacement(hand: MahjongHand, seat: Seat): MahjongHand {
  const [drawn = 0, ...dead] = hand.dead;
  return {
    ...takeTile(hand, seat, drawn),
    dead: [...dead, ...hand.wall.slice(-1)],
    wall: hand.wall.slice(0, -1),
    dora: Math.min(mostIndicators, hand.dora + 1),
    via: 'rinshan',
  };
}
