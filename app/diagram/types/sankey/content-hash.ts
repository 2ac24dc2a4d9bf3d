/** A name for a text: equal texts have the same, others hardly ever. */
export function contentHash(text: string): string {
  let one = 0x811c9dc5;
  let other = 5381;
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    one = Math.imul(one ^ code, 0x01000193);
    other = (Math.imul(other, 33) + code) | 0;
  }
  return (one >>> 0).toString(36) + (other >>> 0).toString(36);
}
