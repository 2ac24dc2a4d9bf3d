import { StyleBits } from '../../engine/text-style';

const bits = (names: string, bit: StyleBits): [string, StyleBits][] =>
  names.split(' ').map((name) => [name, bit]);

/** The tags that change how a label's text is drawn. */
export const tagStyles: ReadonlyMap<string, StyleBits> = new Map([
  ...bits('b strong', StyleBits.bold),
  ...bits('i em cite dfn var', StyleBits.italic),
  ...bits('code kbd samp tt', StyleBits.monospace),
  ...bits('sub', StyleBits.subscript),
  ...bits('sup', StyleBits.superscript),
  ...bits('u ins', StyleBits.underline),
]);

/** The tags that are left out of a label's text; others are text themselves. */
export const allowedTags: ReadonlySet<string> = new Set(
  (
    'a abbr address article aside audio b bdi bdo big blockquote body br button caption center cite code col ' +
    'colgroup data dd del details dfn dialog div dl dt em embed fieldset figcaption figure font footer form h1 h2 ' +
    'h3 h4 h5 h6 head header hr html i iframe img input ins kbd label legend li link main map mark meta meter nav ' +
    'noscript object ol optgroup option output p picture pre progress q rp rt ruby s samp script section select ' +
    'small source span strike strong style sub summary sup table tbody td template textarea tfoot th thead time ' +
    'title tr track tt u ul var video wbr'
  ).split(' '),
);
