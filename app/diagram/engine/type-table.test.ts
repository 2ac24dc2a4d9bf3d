import { expect, it } from 'vitest';

import { detectDiagram } from './type-table';

it.each([
  ['flowchart-elk TD', 'flowchart', 'flowchart-elk'],
  ['  graph LR', 'flowchart', 'flowchart-v2'],
  ['stateDiagram-v2', 'state', 'stateDiagram'],
  ['requirementDiagram', 'requirement', 'requirement'],
  ['erDiagram', 'er', 'er'],
  ['pies', 'pie', 'pie'],
  ['RAILROAD-EBNF-BETA', 'railroad', 'railroadEbnf'],
  ['Railroad-beta', 'railroad', 'railroad'],
  ['Ishikawa', 'ishikawa', 'ishikawa'],
  ['agentflow-beta x', 'agentflow', 'agentflow'],
  ['cynefin-beta:', 'cynefin', 'cynefin'],
  ['cynefin-beta', 'cynefin', 'cynefin'],
  ['swimlane-beta\nA', 'swimlane', 'swimlane'],
])('%s is %s', (text, type, mermaidType) => {
  expect(detectDiagram(text)).toEqual({ type, mermaidType });
});

it.each(['agentflow-beta2', 'Mindmap', 'cynefin-betax', 'usecase-beta:', 'a graph', ''])(
  '%j is no diagram',
  (text) => {
    expect(detectDiagram(text)).toBeNull();
  },
);
