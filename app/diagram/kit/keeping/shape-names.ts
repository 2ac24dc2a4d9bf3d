/** A catalogue key in every row, then the words that mean it. */
const rows = `
rect proc process rectangle squareRect
rounded event roundedRect
stadium terminal pill
fr-rect subprocess subproc framed-rectangle subroutine
cyl db database cylinder
datastore data-store
folder directory
circle circ
diam decision diamond question
hex hexagon prepare
lean-r lean-right in-out lean_right
lean-l lean-left out-in lean_left
trap-b priority trapezoid-bottom trapezoid
trap-t manual trapezoid-top inv-trapezoid inv_trapezoid
dbl-circ double-circle doublecircle
notch-rect card notched-rectangle
lin-rect lined-rectangle lined-process lin-proc shaded-process
sm-circ start small-circle stateStart
fr-circ stop framed-circle stateEnd
fork join forkJoin
hourglass collate
brace comment brace-l
bolt com-link lightning-bolt
doc document
delay half-rounded-rectangle
h-cyl das horizontal-cylinder
lin-cyl disk lined-cylinder
curv-trap curved-trapezoid display
div-rect div-proc divided-rectangle divided-process
tri extract triangle
win-pane internal-storage window-pane
f-circ junction filled-circle
notch-pent loop-limit notched-pentagon
flip-tri manual-file flipped-triangle
sl-rect manual-input sloped-rectangle
docs documents st-doc stacked-document
st-rect procs processes stacked-rectangle
bow-rect stored-data bow-tie-rectangle
cross-circ summary crossed-circle
tag-doc tagged-document
tag-rect tagged-rectangle tag-proc tagged-process
flag paper-tape
odd rect_left_inv_arrow
lin-doc lined-document
bucket
console
browser
person
bang
cloud
text
brace-r
braces`;

const keysByWord: ReadonlyMap<string, string> = new Map(
  rows
    .trim()
    .split('\n')
    .flatMap((row) => {
      const words = row.split(' ');
      return words.map((word) => [word, words[0] ?? word] as const);
    }),
);

/** Shapes that some types draw themselves; elsewhere they are rectangles. */
const specialShapes: ReadonlySet<string> = new Set(
  (
    'state choice note composite rectWithTitle labelRect block_arrow collapsedGroup iconSquare iconCircle icon ' +
    'iconRounded imageSquare anchor kanbanItem mindmapCircle defaultMindmapNode classBox erBox requirementBox ' +
    'usecaseActor usecaseActorHollow usecaseActorAwesome usecaseActorIcon usecaseBusiness usecaseEllipse ' +
    'usecaseJsonTable'
  ).split(' '),
);

/** Short words for brackets; as names they aren't known. */
const bracketWords: ReadonlyMap<string, string> = new Map([
  ['square', 'rect'],
  ['round', 'rounded'],
  ['ellipse', 'ellipse'],
  ['hexagon', 'hex'],
  ['diamond', 'diam'],
]);

/** Whether an author may name a shape so. */
export const isShapeName = (word: string): boolean =>
  keysByWord.has(word) || specialShapes.has(word);

/** The catalogue key that a shape word means; special shapes keep their word, unknown ones are rectangles. */
export function canonicalShape(word: string | undefined): string {
  if (word === undefined) return 'rect';
  const key = bracketWords.get(word) ?? keysByWord.get(word);
  return key ?? (specialShapes.has(word) ? word : 'rect');
}
