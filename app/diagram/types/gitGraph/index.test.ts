import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';
import { parseGitGraph } from './parser';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });
const repositoryOf = (script: string, settings: Record<string, string | number> = {}) => {
  const config = new Map([['gitGraph', new Map(Object.entries(settings))]]);
  return parseGitGraph(`gitGraph\n${script}\n`, config, undefined).repository;
};

describe('a repository', () => {
  it('gives commits ids, parents and branches', () => {
    const { commits, branches } = repositoryOf(
      'commit\nbranch 안개\ncommit id: "a" tag: "x" tag: "y"\nswitch main\ncommit "말"\nmerge 안개 id: "m"',
    );
    const list = Array.from(commits.values(), ({ id, branch, parents }) => [
      id,
      branch,
      ...parents,
    ]);
    expect(list).toEqual([
      ['0-9e3779b', 'main'],
      ['a', '안개', '0-9e3779b'],
      ['2-daa66d1', 'main', '0-9e3779b'],
      ['m', 'main', '2-daa66d1', 'a'],
    ]);
    expect([...branches]).toEqual([
      ['main', 'm'],
      ['안개', 'a'],
    ]);
    expect(commits.get('a')?.tags).toEqual(['x', 'y']);
    expect(commits.get('2-daa66d1')?.message).toBe('말');
  });

  it('orders its branches', () => {
    const script = 'branch b order: 2\nbranch a order: 1\nbranch c';
    expect(repositoryOf(script).lanes).toEqual(['main', 'c', 'a', 'b']);
    const settings = { mainBranchName: 'trunk', mainBranchOrder: 5 };
    expect(repositoryOf(script, settings).lanes).toEqual(['c', 'a', 'b', 'trunk']);
  });

  it('tells where a picked commit comes from', () => {
    const merged =
      'commit id: "a"\nbranch b\ncommit id: "b"\nswitch main\ncommit id: "c"\nmerge b id: "m"\nswitch b\n';
    const tagsOf = (pick: string) => [...repositoryOf(merged + pick).commits.values()].at(-1)?.tags;
    expect(tagsOf('cherry-pick id: "c"')).toEqual(['cherry-pick:c']);
    expect(tagsOf('cherry-pick id: "m" parent: "c"')).toEqual(['cherry-pick:m|parent:c']);
    expect(tagsOf('cherry-pick id: "c" tag: ""')).toEqual([]);
  });
});

/** The places of all commits' marks. */
const marksIn = (svg: string) =>
  svg
    .split('<g class="dravik-commit ')
    .slice(1)
    .map((commit) => {
      const [, x, y] = /<circle cx="([^"]*)" cy="([^"]*)"/.exec(commit) ?? [];
      return [Number(x), Number(y)];
    });
const edgesIn = (svg: string) =>
  Array.from(svg.matchAll(/<path class="dravik-edge([^"]*)" d="([^"]*)"/g), ([, kind, d]) => [
    kind?.trim(),
    d,
  ]);

it('draws commits along their lanes, and edges between these', () => {
  const settings = '%%{init: {"gitGraph": {"showCommitLabel": false}}}%%\n';
  const { svg } = draw(
    `${settings}gitGraph\ncommit\nbranch b\ncommit\nswitch main\ncommit\nmerge b`,
  );
  expect(marksIn(svg)).toEqual([
    [0, 0],
    [44, 44],
    [88, 0],
    [132, 0],
  ]);
  expect(edgesIn(svg)).toEqual([
    ['', 'M0,0C18,0 18,44 36,44L44,44'],
    ['dravik-edge-merge', 'M44,44L96,44C114,44 114,0 132,0'],
    ['', 'M0,0L88,0'],
    ['', 'M88,0L132,0'],
  ]);
  const upwards = draw(`${settings}gitGraph BT:\ncommit\ncommit`);
  expect(marksIn(upwards.svg)).toEqual([
    [0, 0],
    [0, -44],
  ]);
});

it('sets commits from one parent side by side when asked to', () => {
  const settings = '%%{init: {"gitGraph": {"parallelCommits": true}}}%%\n';
  const { svg } = draw(
    `${settings}gitGraph\ncommit\nbranch a\ncommit\nswitch main\nbranch b\ncommit`,
  );
  expect(marksIn(svg).map(([x]) => x)).toEqual([0, 44, 44]);
});

it('draws each kind of commit in its way', () => {
  const { svg } = draw(
    'gitGraph\ncommit "<말>"\ncommit type: HIGHLIGHT\ncommit type: REVERSE\nbranch b\ncommit id: "b"\nswitch main\n' +
      'cherry-pick id: "b"\nmerge b type: HIGHLIGHT\nswitch b\ncommit\nswitch main\nmerge b id: "끝"',
  );
  const kinds = Array.from(
    svg.matchAll(/class="dravik-commit (dravik-commit-[^"]*)"/g),
    ([, kind]) => kind?.replaceAll('dravik-commit-', ''),
  );
  expect(kinds).toEqual([
    'normal',
    'highlight',
    'reverse',
    'normal',
    'cherry-pick',
    'highlight merge',
    'normal',
    'merge',
  ]);
  expect(svg).toContain('<title>&lt;말&gt;</title>');
  expect(svg.match(/class="dravik-commit-label"/g)).toHaveLength(6);
  expect(edgesIn(svg).filter(([kind]) => kind === 'dravik-edge-cherry-pick')).toHaveLength(1);
});

it('runs down in a narrow place, its lanes as near as their labels allow', () => {
  const branch = (name: string) =>
    `branch ${name}\ncommit id: "${name} 처음"\ncommit tag: "${name}"\nswitch main\nmerge ${name}\n`;
  const source = `gitGraph\ncommit\n${['하나', '둘', '셋'].map(branch).join('')}`;
  const wide = draw(source.replace('gitGraph', 'gitGraph TB:'));
  const narrow = draw(source, { maxWidth: 300 });
  expect(draw(source).width).toBeGreaterThan(wide.width);
  expect(narrow.width).toBeLessThan(wide.width - 40);
  expect(narrow.height).toBe(wide.height);
});

it('draws an empty history', () => {
  expect(draw('gitGraph').svg).toContain('d="M-20,0L20,0"');
  const settings = '%%{init: {"gitGraph": {"showBranches": false}}}%%\n';
  expect(draw(`${settings}gitGraph`)).toMatchObject({ width: 16, height: 16 });
});

const usage = 'Incorrect usage of "merge". ';

it.each([
  ['gitGraph TB', 'Expecting a statement, a title, or a line break but found `TB`.'],
  ['gitGraph\ncommit id: abc', "Expecting token of type 'STRING' but found `abc`."],
  ['gitGraph\ncommit type: BIG', 'Expecting NORMAL, REVERSE, or HIGHLIGHT but found `BIG`.'],
  ['gitGraph\nbranch', 'Expecting a branch name but found `\n`.'],
  [
    'gitGraph\nswitch a\ncommits',
    'Expecting a statement, a title, or a line break but found `commits`.',
  ],
  ['gitGraph\nbranch a\nbranch a', 'Trying to create an existing branch.'],
  ['gitGraph\nswitch a', 'Trying to checkout branch which is not yet created.'],
  ['gitGraph\nmerge a', `${usage}Current branch (main)has no commits`],
  ['gitGraph\ncommit\nmerge main', "Cannot merge branch 'main' into itself."],
  ['gitGraph\ncommit\nmerge a', `${usage}Branch to be merged (a) does not exist`],
  [
    'gitGraph\nbranch a\nbranch b\ncommit\nmerge a',
    `${usage}Branch to be merged (a) has no commits`,
  ],
  ['gitGraph\ncommit\nbranch a\nswitch main\nmerge a', `${usage}Both branches have same head`],
  [
    'gitGraph\ncommit id: "x"\nbranch a\ncommit\nswitch main\nmerge a id: "x"',
    `${usage}Commit with id:x already exists, use different custom id`,
  ],
  ['gitGraph\ncherry-pick id: "x"', 'Source commit id should exist and provided'],
  ['gitGraph\ncommit id: "x"\ncherry-pick id: "x"', 'Source commit is already on current branch'],
  [
    'gitGraph\ncommit id: "x"\nbranch a\ncherry-pick id: "x" parent: "y"',
    'The specified parent commit is not an immediate parent',
  ],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
