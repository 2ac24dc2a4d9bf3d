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
    'er',
    (label: string) =>
      `erDiagram\nsubgraph g["${label}"]\n  a["${label}"] {\n    int b PK "${label}"\n  }\nend\n` +
      `a ||--o{ a : "${label}"\na ||--o{ "${label}" : b`,
  ],
  [
    'requirement',
    (label: string) =>
      `requirementDiagram\nrequirement "${label}" {\nid: 1\ntext: "${label}"\n}\nelement b {\ntype: "${label}"\n}\n` +
      `b - satisfies -> "${label}"\n"${label}" - contains -> "${label}"`,
  ],
  [
    'agentflow',
    (label: string) =>
      `agentflow-beta\nflow f ["${label}"]\na["${label}"] -- "${label}" --> b{"${label}"}\nend\nb --> f\n` +
      `connector c ["${label}"]\nb --> c`,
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
  [
    'architecture',
    (label) =>
      `architecture-beta\ntitle ${label}\ngroup g(cloud)["${label}"]\nservice a(server)["${label}"] in g\n` +
      `service b "${label}"["${label}"]\na:R -["${label}"]- L:b`,
  ],
  [
    'block',
    (label) =>
      `block\ncolumns 2\na["${label}"] b<["${label}"]>(right)\nblock:c["${label}"]\nd\nend\na -- "${label}" --> d`,
  ],
  ['info', (label) => `info\ntitle ${label}`],
  ['packet', (label) => `packet\ntitle ${label}\n0-39: "${label}"\n+8: "${label}"\n48: "끝"`],
  ['pie', (label) => `pie showData\ntitle ${label}\n"${label}": 3\n"나머지": 2`],
  [
    'railroad',
    (label) =>
      `railroad-beta\ntitle ${label}\na = sequence(terminal("${label}"), oneOrMore(nonterminal("${label}")),\n` +
      `choice(special("${label}"), terminal("둘")));`,
  ],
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
  [
    'xychart',
    (label) =>
      `xychart\ntitle "${label}"\nx-axis "${label}" ["${label}", b]\ny-axis "${label}" 0 --> 9\n` +
      `bar "${label}" [1, 2]\nline "${label}" [3 "${label}", 1]`,
  ],
  [
    'quadrantChart',
    (label) =>
      `quadrantChart\ntitle ${label}\nx-axis "${label}" --> "${label}"\ny-axis "${label}"\nquadrant-1 "${label}"\n` +
      `"${label}": [0.3, 0.6]\nb: [0.3, 0.6]`,
  ],
  ['sankey', (label) => `sankey\n"${label}",b,3\n  "${label}","c, d",2\nb,e,1`],
  [
    'radar',
    (label) =>
      `radar-beta\ntitle ${label}\naxis a["${label}"], b, c\ncurve d["${label}"]{ 1, 2, 3 }`,
  ],
  [
    'usecase',
    (label: string) =>
      `usecase-beta\nactor a("${label}")\nsystemBoundary b("${label}")\n  c("${label}")\nend\n` +
      `a -- "${label}" --> c\nnote for c "${label}"\njson d @{ "e": "${label}" }\nc --> d`,
  ],
  [
    'venn',
    (label) =>
      `venn-beta\ntitle ${label}\nset a["${label}"]\n  text "${label}"\nset "${label}"\nunion a, "${label}"["${label}"]`,
  ],
  [
    'eventmodeling',
    (label: string) =>
      `eventmodeling\ntitle ${label}\ntf 01 ui a.b "${label}"\ntf 02 cmd c [[d]]\ntf 03 evt e ->> 01\n` +
      `data d {\n${label}\n}\nnote 01 {\n${label}\n}\ngwt 02 given evt e then cmd c`,
  ],
  [
    'wardley',
    (label: string) =>
      `wardley-beta\ntitle ${label}\nanchor "${label}" [0.9, 0.5]\ncomponent b [0.5, 0.6] (market) inertia\n` +
      `"${label}" -> b ; ${label}\npipeline b {\ncomponent "${label}" [0.2]\n}\nnote "${label}" [0.1, 0.1]\n` +
      `evolve b 0.9\nannotation 1, [0.2, 0.3] "${label}"\naccelerator "${label}" [0.3, 0.3]`,
  ],
  [
    'cynefin',
    (label: string) =>
      `cynefin-beta\ntitle ${label}\ncomplex "${label}"\nconfusion "${label}"\ncomplex --> clear : "${label}"`,
  ],
]);
