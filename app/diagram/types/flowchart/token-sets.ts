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

/** What the title of a group may be made of that stands without quotes and brackets; the words of its block come on top. */
export const groupTitleTokens: ReadonlySet<number> = new Set([
  token.NUM,
  token.NODE_STRING,
  token.SPACE,
  token.MINUS,
  token.AMP,
  token.UNICODE_TEXT,
  token.COLON,
  token.MULT,
  token.BRKT,
  token.STYLE,
  token.LINKSTYLE,
  token.CLASSDEF,
  token.CLASS,
  token.CLICK,
  token.GRAPH,
  token.DIR,
  token.end,
  token.DOWN,
  token.UP,
  token.START_LINK,
]);

export const shapeDataTokens: ReadonlySet<number> = new Set([token.SHAPE_DATA]);

export const linkStarts: ReadonlySet<number> = new Set([
  token.LINK,
  token.START_LINK,
  token.LINK_ID,
]);
