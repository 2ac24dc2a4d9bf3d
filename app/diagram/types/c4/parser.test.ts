import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { C4Model } from './model';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

function parse(source: string): C4Model {
  const model = engine.parse(source);
  if (!(model instanceof C4Model)) throw new TypeError('No C4 diagram.');
  return model;
}

const parseBody = (...lines: string[]) => parse(['C4Context', ...lines].join('\n'));

describe('elements', () => {
  it.each([
    ['Person(a, "손님", "산다")', { kind: 'person', label: '손님', descr: '산다' }],
    ['SystemDb_Ext(a, "장부")', { kind: 'external_system_db', label: '장부' }],
    ['Container(a, "앱", "Go", "묻는다")', { kind: 'container', techn: 'Go', descr: '묻는다' }],
    ['Component(a, "앱", "", $tags="x, db")', { kind: 'component', techn: '', tags: 'x, db' }],
    ['System(a, "앱" , , "그림", $link="https://a.b/?c=d")', { descr: '', sprite: '그림' }],
    ['System(a, 이름 (새), "앱")', { label: '이름 (새)', descr: '앱' }],
    ['System(a, 이름) %% 끝', { label: '이름' }],
    ['System(\n  a,\n  "이름"\n)', { label: '이름' }],
    ['System(a, "앞", "글")\nSystem(a, "뒤")', { label: '뒤', descr: '글' }],
    [
      'System(a, "앱")\nUpdateElementStyle(a, "red", $fontColor="white", $__proto__="x")',
      { bgColor: 'red', fontColor: 'white' },
    ],
  ])('%s', (line, shape) => {
    const { shapes } = parseBody(line);
    expect(Array.from(shapes.keys())).toEqual(['a']);
    expect(shapes.get('a')).toMatchObject(shape);
  });

  it('lie in boundaries, which may be opened again', () => {
    const { boundaries, shapes, root } = parseBody(
      'Enterprise_Boundary(회사, "회사") {',
      '  Deployment_Node(기계, "기계", "Debian", "열두 대")',
      '  {',
      '    System(a, "앱")',
      '    Boundary(회사, "회사", "구름") {',
      '      System(b, "앱")',
      '    }',
      '  }',
      '}',
      'System(c, "앱")',
    );
    const company = boundaries.get('회사');
    const machine = boundaries.get('기계');
    expect(company).toMatchObject({ type: '구름', isNode: false, parent: root });
    expect(machine).toMatchObject({ type: 'Debian', descr: '열두 대', isNode: true });
    expect(machine?.parent).toBe(company);
    expect(Array.from(shapes.values(), ({ parent }) => parent)).toEqual([machine, company, root]);
  });
});

it('keeps one relation for each direction', () => {
  const { rels } = parseBody(
    'Rel(a, b, "묻는다", "HTTPS")',
    'BiRel(b, a, "답한다")',
    'Rel_Back(a, b, "다시 묻는다")',
    'Rel(a, b)',
    'RelIndex(7, a, c, "센다")',
    'UpdateRelStyle(a, b, $offsetY="-20", $textColor="red")',
  );
  expect(rels).toEqual([
    {
      from: 'a',
      to: 'b',
      type: 'back',
      label: '다시 묻는다',
      techn: 'HTTPS',
      offsetY: '-20',
      textColor: 'red',
    },
    { from: 'b', to: 'a', type: 'both', label: '답한다' },
    { from: 'a', to: 'c', type: 'forward', label: '센다' },
  ]);
});

it('reads its titles and how many stand in a row', () => {
  const model = parseBody(
    'title 가게',
    'accDescr {',
    '  모두',
    '  한눈에',
    '}',
    'UpdateLayoutConfig($c4ShapeInRow="3", $c4BoundaryInRow="1")',
    'UpdateLayoutConfig(0)',
  );
  expect(model).toMatchObject({
    title: '가게',
    accDescr: '모두\n한눈에',
    shapesInRow: 3,
    boundariesInRow: 1,
  });
});

const statement =
  "Expecting 'title', 'accDescription', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'PERSON', 'REL', got ";

it.each([
  ['C4Context', `${statement}'EOF'`],
  ['C4Context\nBoundary(a, "b") {\n}', `${statement}'RBRACE'`],
  ['C4Context\nBoundary(a, "b")\nPerson(c, "d")', "Expecting 'NEWLINE', 'LBRACE', got 'PERSON'"],
  ['C4Context\nNode(a, "b") {\nPerson(c, "d")', "Expecting 'NEWLINE', 'RBRACE', got 'EOF'"],
  ['C4Context\nPerson(a, "b") Person(c, "d")', "Expecting 'NEWLINE', 'EOF', got 'PERSON'"],
  ['C4Context\nPerson()', "Expecting 'STR', 'STR_KEY', 'ATTRIBUTE', 'ATTRIBUTE_EMPTY', got"],
  ['C4Context\nPerson (a, "b")', 'Lexical error on line 2. Unrecognized text.'],
  ['C4Context\nPerson(a, $link=b)', 'Lexical error on line 2. Unrecognized text.'],
  ['C4Context\n사람(a, "b")', 'Lexical error on line 2. Unrecognized text.'],
  ['C4Context\nPerson(a, "b")\ndirection LR', "Expecting 'NEWLINE', 'EOF', got 'direction_lr'"],
])('%j fails', (source, message) => {
  expect(() => parse(source)).toThrow(message);
});
