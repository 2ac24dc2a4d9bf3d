import {
  endStatement,
  kindsOf,
  readDocumentText,
  skipLineBreaks,
} from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { unquoteString } from '../../kit/reading/token-texts';
import { cynefinTokens } from './lexer';
import { domainNames, type CynefinDiagram, type DomainName } from './model';

const kindOf = kindsOf(cynefinTokens);

export function parseCynefin(text: string, title: string | undefined): CynefinDiagram {
  const tokens = tokenizeByTable(text, cynefinTokens, 'cynefin');
  const cursor = new TokenCursor(tokens, cynefinTokens, 'cynefin');
  const diagram: CynefinDiagram = { items: new Map(), transitions: [] };
  skipLineBreaks(cursor);
  if (!cursor.accept(kindOf('cynefin-beta:')) && !cursor.accept(kindOf('cynefin-beta'))) {
    cursor.fail("'cynefin-beta'");
  }
  skipLineBreaks(cursor);
  while (cursor.kind >= 0) {
    if (readDocumentText(cursor, diagram)) endStatement(cursor);
    else readDomain(cursor, diagram);
    skipLineBreaks(cursor);
  }
  diagram.title ||= title;
  return diagram;
}

/** A domain with its items, or the beginning of a transition. */
function readDomain(cursor: TokenCursor, { items, transitions }: CynefinDiagram) {
  if (cursor.kind !== kindOf('DOMAIN_NAME')) {
    cursor.fail('a domain, a transition, a title, or a line break');
  }
  const name = takeDomain(cursor);
  if (!cursor.accept(kindOf('-->'))) {
    const labels: string[] = [];
    skipLineBreaks(cursor);
    while (cursor.kind === kindOf('STRING')) {
      labels.push(unquoteString(cursor.take()));
      skipLineBreaks(cursor);
    }
    items.set(name, labels);
    return;
  }
  const to = takeDomain(cursor);
  const label = cursor.accept(kindOf(':')) ? unquoteString(cursor.expect(kindOf('STRING'))) : '';
  endStatement(cursor);
  if (name !== to) transitions.push({ from: name, to, label });
}

function takeDomain(cursor: TokenCursor): DomainName {
  const text = cursor.expect(kindOf('DOMAIN_NAME'));
  return domainNames.find((name) => name === text) ?? 'confusion';
}
