/** Who a piece, a move or a win belongs to, seen from the user. */
export type ChessSide = 'user' | 'servant';

export type ChessColour = 'w' | 'b';

export interface ChessMove {
  readonly san: string;
  /** From square, to square and, for a promotion, the piece's letter: "e7e8q". */
  readonly uci: string;
  readonly by: ChessSide;
  /** The position after the move in centipawns, from White's side; null until the engine has seen it. */
  readonly eval: number | null;
}

export interface ChessResult {
  /** Null is a draw. */
  readonly winner: ChessSide | null;
  readonly how: string;
}

export interface ChessGame {
  readonly kind: 'chess';
  readonly opponent: string;
  readonly opponentName: string;
  readonly user: ChessColour;
  readonly strength: number;
  /** Present once the result has changed the strength that the next game begins with. */
  readonly rated?: true;
  readonly moves: readonly ChessMove[];
  readonly startedAt: number;
  readonly at: number;
  readonly result: ChessResult | null;
  readonly undos: number;
  readonly opening: { readonly eco: string; readonly name: string } | null;
}

/** One of 136 tiles; four of each kind. */
export type TileId = number;
/** One of 34 kinds: nine of each suit, four winds, three dragons. */
export type TileKind = number;
/** 0 to 3 in turn order; the user always sits at 0. */
export type Seat = number;

export interface MahjongPlayer {
  readonly id: string;
  readonly name: string;
  readonly kind: 'user' | 'servant' | 'bot';
  readonly score: number;
}

export interface MahjongMeld {
  readonly type: 'chi' | 'pon' | 'daiminkan' | 'shouminkan' | 'ankan';
  readonly tiles: readonly TileId[];
  readonly from: Seat | null;
  readonly called: TileId | null;
}

/** A tile in the pond. A mark that doesn't hold is absent. */
export interface MahjongDiscard {
  readonly tile: TileId;
  readonly riichi?: true;
  /** Thrown as it was drawn. */
  readonly tsumogiri?: true;
  readonly taken?: true;
}

export interface MahjongSeat {
  readonly hand: readonly TileId[];
  readonly melds: readonly MahjongMeld[];
  readonly discards: readonly MahjongDiscard[];
  /** None, riichi, double riichi. */
  readonly riichi: 0 | 1 | 2;
  readonly ippatsu: boolean;
  /** A win was let pass: none by ron until the seat's next discard. */
  readonly furiten: boolean;
  /** The same in riichi: none by ron until the hand ends. */
  readonly lockedFuriten: boolean;
}

export interface MahjongHand {
  readonly seats: readonly MahjongSeat[];
  readonly wall: readonly TileId[];
  readonly dead: readonly TileId[];
  /** How many dora indicators are turned over. */
  readonly dora: number;
  readonly turn: Seat;
  readonly drawn: TileId | null;
  readonly phase: 'discard' | 'call' | 'end';
  readonly discard: { readonly seat: Seat; readonly tile: TileId } | null;
  /** What each seat answered to a discard. */
  readonly claims: readonly (MahjongAction | null)[];
  readonly via: 'draw' | 'call' | 'rinshan';
  readonly called: boolean;
  /** Kinds that may not be discarded right after the call that they would undo. */
  readonly kuikae: readonly TileKind[];
}

interface HandYaku {
  readonly name: string;
  readonly han: number;
}

export interface HandResult {
  readonly kind: 'tsumo' | 'ron' | 'draw';
  readonly winner: Seat | null;
  readonly from: Seat | null;
  readonly tile: TileId | null;
  readonly han: number;
  readonly fu: number;
  readonly yaku: readonly HandYaku[];
  readonly dora: number;
  readonly aka: number;
  readonly ura: number;
  readonly limit: string | null;
  readonly points: number;
  readonly deltas: readonly number[];
  readonly tenpai: readonly boolean[];
  readonly hand: readonly TileId[];
  readonly melds: readonly MahjongMeld[];
  readonly uraIndicators: readonly TileId[];
}

export interface MahjongGame {
  readonly kind: 'mahjong';
  readonly players: readonly MahjongPlayer[];
  readonly firstDealer: Seat;
  readonly round: {
    readonly wind: number;
    /** 0 to 3; 4 once the game is over. */
    readonly kyoku: number;
    readonly honba: number;
    readonly sticks: number;
  };
  readonly hand: MahjongHand | null;
  readonly last: HandResult | null;
  readonly over: boolean;
  readonly startedAt: number;
  readonly at: number;
  readonly strength: number;
  readonly hands: number;
  readonly rated?: true;
}

export type MahjongAction =
  | { readonly t: 'discard'; readonly tile: TileId; readonly riichi: boolean }
  | { readonly t: 'tsumo' | 'ron' | 'pon' | 'daiminkan' | 'pass' }
  | { readonly t: 'ankan' | 'shouminkan'; readonly kind: TileKind }
  | { readonly t: 'chi'; readonly tiles: readonly [TileId, TileId] };

/** What a seat may do now. */
export interface ActionChoices {
  readonly discard: readonly TileId[];
  /** Tiles whose discard declares riichi. */
  readonly riichi: readonly TileId[];
  readonly tsumo: boolean;
  readonly ankan: readonly TileKind[];
  readonly shouminkan: readonly TileKind[];
  readonly ron: boolean;
  readonly pon: boolean;
  readonly daiminkan: boolean;
  readonly chi: readonly (readonly [TileId, TileId])[];
}

/** A moment that servants may speak about. */
export type MahjongEvent =
  | { readonly kind: 'start' | 'draw' | 'over' }
  | { readonly kind: 'riichi'; readonly seat: Seat }
  | { readonly kind: 'win'; readonly result: HandResult };

export type RoomGame = ChessGame | MahjongGame;
