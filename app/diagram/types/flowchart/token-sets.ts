import { token } from './tokens';

// Which tokens a name or a text may be made of.

export const idTokens: ReadonlySet<number> = new Set([
  token.NUM,
  token.NODE_STRING,
  token.DOWN,
  token.MINUS,
  token.DEFAULT,
  token.COMMA,
  token.COLON,
  token.AMP,
  token.BRKT,
  token.MULT,
  token.UNICODE_TEXT,
]);

/** The names of curves and callbacks. */
export const nameTokens: ReadonlySet<number> = new Set([
  token.NUM,
  token.UNICODE_TEXT,
  token.NODE_STRING,
  token.DIR,
  token.DOWN,
  token.MINUS,
  token.COMMA,
  token.COLON,
  token.AMP,
  token.BRKT,
  token.MULT,
]);

export const styleTokens: ReadonlySet<number> = new Set([
  token.NUM,
  token.NODE_STRING,
  token.COLON,
  token.SPACE,
  token.BRKT,
  token.STYLE,
]);

export const nodeTextTokens: ReadonlySet<number> = new Set([
  token.TEXT,
  token.TAGSTART,
  token.TAGEND,
  token.UNICODE_TEXT,
]);

export const linkTextTokens: ReadonlySet<number> = new Set([token.EDGE_TEXT, token.UNICODE_TEXT]);

export const shapeDataTokens: ReadonlySet<number> = new Set([token.SHAPE_DATA]);

export const linkStarts: ReadonlySet<number> = new Set([
  token.LINK,
  token.START_LINK,
  token.LINK_ID,
]);
