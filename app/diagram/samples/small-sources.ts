/** A small diagram of each type, around a label. Add it with the type's row: `every-type.test.ts` draws them all. */
export const smallSources: ReadonlyMap<string, (label: string) => string> = new Map([
  [
    'c4',
    (label: string) =>
      `C4Context\nPerson(a, "${label}", "${label}")\nSystem_Boundary(b, "${label}") {\n` +
      `  SystemDb(c, "${label}")\n}\nRel(a, c, "${label}", "HTTPS")`,
  ],
  [
    'state',
    (label: string) =>
      `stateDiagram-v2\nstate "${label}" as A\n[*] --> A : ${label}\nstate "${label}" as B {\nC : ${label}\n}\n` +
      `A --> B\nnote right of A : ${label}`,
  ],
  [
    'class',
    (label: string) =>
      `classDiagram\nclass A["${label}"] {\n  +${label}\n}\nA "1" --> "${label}" B : ${label}\nnote for A "${label}"`,
  ],
  [
    'flowchart',
    (label: string) =>
      `flowchart LR\nsubgraph g["${label}"]\n  A["${label}"] -- "${label}" --> B\nend\nB --> g`,
  ],
  [
    'gantt',
    (label) =>
      `gantt\ntitle ${label}\ndateFormat YYYY-MM-DD\nsection ${label}\n${label} :a, 2026-11-02, 9d\n` +
      `${label} :milestone, after a, 1d\n${label} :vert, 2026-11-05, 1d`,
  ],
  [
    'timeline',
    (label) => `timeline\ntitle ${label}\nsection ${label}\n${label} : ${label} : 둘\n셋`,
  ],
  [
    'journey',
    (label) =>
      `journey\ntitle ${label}\nsection ${label}\n${label}: 5: ${label}, 유나\n둘: 1: 유나`,
  ],
  [
    'gitGraph',
    (label) =>
      `gitGraph\ntitle ${label}\ncommit id: "${label}" tag: "${label}"\nbranch "${label}"\ncommit "${label}"\n` +
      `checkout main\nmerge "${label}"`,
  ],
  ['kanban', (label) => `kanban\n  하나["${label}"]\n    둘["${label}"]@{ assigned: 유나 }`],
  ['mindmap', (label) => `mindmap\n  가운데\n    ["${label}"]\n      잎\n    둘`],
  ['treemap', (label) => `treemap\n"${label}"\n  "${label}": 3\n  "나머지": 2`],
  ['treeView', (label) => `treeView-beta\n"${label}/"\n  "${label}" ## ${label}\n  b`],
  ['ishikawa', (label) => `ishikawa\n${label}\n  ${label}\n    ${label}\n      둘\n  셋`],
  ['info', (label) => `info\ntitle ${label}`],
  ['pie', (label) => `pie showData\ntitle ${label}\n"${label}": 3\n"나머지": 2`],
  [
    'sequence',
    (label) =>
      `sequenceDiagram\nparticipant A as ${label}\nA->>+B: ${label}\nNote over A,B: ${label}\n` +
      `alt ${label}\nB-->>-A: 답\nend`,
  ],
  [
    'swimlane',
    (label) => `swimlane-beta\nsubgraph 창구["${label}"]\n  A["${label}"]\nend\nA --> B`,
  ],
]);
