import { configSection, type DiagramConfig } from '../../engine/config';
import { textOr } from '../../kit/keeping/type-settings';
import {
  endStatement,
  kindsOf,
  readDocumentText,
  skipLineBreaks,
} from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { unquoteString } from '../../kit/reading/token-texts';
import { gitGraphTokens } from './lexer';
import type { GitDirection, GitGraphModel } from './model';
import { Repository, type CommitType } from './repository';

const kindOf = kindsOf(gitGraphTokens);

const directions: readonly GitDirection[] = ['LR', 'TB', 'BT'];
const commitTypes: ReadonlyMap<string, CommitType> = new Map([
  ['NORMAL', 'normal'],
  ['REVERSE', 'reverse'],
  ['HIGHLIGHT', 'highlight'],
]);

/** A command, run when the whole script was read: its grammar is judged first. */
type Command = (repository: Repository) => void;

export function parseGitGraph(
  text: string,
  config: DiagramConfig,
  title: string | undefined,
): GitGraphModel {
  const section = configSection(config, 'gitGraph');
  const order = section.get('mainBranchOrder');
  const repository = new Repository(
    textOr(section.get('mainBranchName'), 'main'),
    typeof order === 'number' ? order : 0,
  );
  const model: GitGraphModel = { type: 'gitGraph', direction: 'LR', repository };
  const tokens = tokenizeByTable(text, gitGraphTokens, 'gitGraph');
  const cursor = new TokenCursor(tokens, gitGraphTokens, 'gitGraph');
  skipLineBreaks(cursor);
  readHeader(cursor, model);
  skipLineBreaks(cursor);
  const commands: Command[] = [];
  while (cursor.kind >= 0) {
    if (!readDocumentText(cursor, model)) commands.push(readCommand(cursor));
    endStatement(cursor);
  }
  for (const run of commands) run(repository);
  model.title ||= title;
  return model;
}

/** "gitGraph", then a direction with its colon, or no more than a colon. */
function readHeader(cursor: TokenCursor, model: GitGraphModel): void {
  if (cursor.accept(kindOf('gitGraph:'))) return;
  cursor.expect(kindOf('gitGraph'));
  const direction = directions.find((name) => name === cursor.name);
  if (direction && cursor.kinds[cursor.i + 1] === kindOf(':')) {
    cursor.i += 2;
    model.direction = direction;
  } else cursor.accept(kindOf(':'));
}

function readCommand(cursor: TokenCursor): Command {
  switch (cursor.name ?? '') {
    case 'commit': {
      cursor.take();
      const options = readOptions(cursor, ['id:', 'tag:', 'type:', 'msg:', 'STRING']);
      const { message = '' } = options;
      return (repository) => repository.commit(options, message);
    }
    case 'branch': {
      cursor.take();
      const name = readBranchName(cursor);
      const order = cursor.accept(kindOf('order:')) ? Number(cursor.expect(kindOf('INT'))) : 0;
      return (repository) => repository.branch(name, order);
    }
    case 'merge': {
      cursor.take();
      const name = readBranchName(cursor);
      const options = readOptions(cursor, ['id:', 'tag:', 'type:']);
      return (repository) => repository.merge(name, options);
    }
    case 'checkout':
    case 'switch': {
      cursor.take();
      const name = readBranchName(cursor);
      return (repository) => repository.checkout(name);
    }
    case 'cherry-pick': {
      cursor.take();
      const { id, parent = '', tags } = readOptions(cursor, ['id:', 'tag:', 'parent:']);
      return (repository) => repository.cherryPick(id, parent, tags.length > 0 ? tags : undefined);
    }
    default:
      return cursor.fail('a statement, a title, or a line break');
  }
}

function readBranchName(cursor: TokenCursor): string {
  if (cursor.name === 'REFERENCE') return cursor.take();
  if (cursor.name === 'STRING') return unquoteString(cursor.take());
  return cursor.fail('a branch name');
}

interface CommandOptions {
  id: string;
  readonly tags: string[];
  type?: CommitType | undefined;
  message?: string;
  parent?: string;
}

/** Reads options in any order: the last of each counts, but all tags. */
function readOptions(cursor: TokenCursor, allowed: readonly string[]): CommandOptions {
  const options: CommandOptions = { id: '', tags: [] };
  const readString = () => unquoteString(cursor.expect(kindOf('STRING')));
  for (;;) {
    const name = cursor.name ?? '';
    if (!allowed.includes(name)) return options;
    // A text by itself is the message.
    if (name !== 'STRING') cursor.take();
    if (name === 'id:') options.id = readString();
    else if (name === 'tag:') options.tags.push(readString());
    else if (name === 'parent:') options.parent = readString();
    else if (name === 'type:') options.type = readType(cursor);
    else options.message = readString();
  }
}

function readType(cursor: TokenCursor): CommitType {
  const type = commitTypes.get(cursor.name ?? '');
  if (!type) return cursor.fail('NORMAL, REVERSE, or HIGHLIGHT');
  cursor.take();
  return type;
}
