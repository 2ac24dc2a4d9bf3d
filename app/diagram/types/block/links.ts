/** How an edge is drawn. */
export interface Link {
  /** The markers at its ends; "none" for none. */
  readonly arrowTypeStart: string;
  readonly arrowTypeEnd: string;
  readonly thickness: 'thick' | 'normal';
  readonly pattern: 'dotted' | 'solid';
}

const markers: ReadonlyMap<string, string> = new Map([
  ['<', 'arrow_point'],
  ['>', 'arrow_point'],
  ['o', 'arrow_circle'],
  ['x', 'arrow_cross'],
]);

/** Reads a link such as "-->", "o==x" or "<-.-". Each end has a marker of its own. */
export function readLink(text: string): Link {
  const link = text.trim();
  return {
    arrowTypeStart: markers.get(link.charAt(0)) ?? 'none',
    arrowTypeEnd: markers.get(link.slice(-1)) ?? 'none',
    thickness: link.includes('=') ? 'thick' : 'normal',
    pattern: link.includes('.') ? 'dotted' : 'solid',
  };
}
