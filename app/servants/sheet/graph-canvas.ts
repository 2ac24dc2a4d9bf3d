import ForceGraph from 'force-graph';

import { clamp } from '~/base/numbers';
import type { MemoryEdge } from '~/guild/memory/memory-edges';
import type { Memory, MemoryKind } from '~/guild/memory/memory-record';

/** What a canvas can't read off a style sheet by itself. */
export interface GraphColours {
  readonly ink: string;
  readonly ink2: string;
  readonly ink3: string;
  readonly ember: string;
  readonly mana: string;
  readonly link: string;
  readonly ground: string;
  readonly font: string;
}

/** How the graph is seen at the moment. */
interface GraphView {
  readonly colours: GraphColours;
  /** The memory under the pointer, or else the picked one: its neighbours stand out with it. */
  readonly focused: string | null;
  readonly picked: string | null;
}

interface Dot {
  readonly id: string;
  readonly label: string;
  readonly kind: MemoryKind;
  /** The ids of the memories with which it is linked. */
  near: ReadonlySet<string>;
  // Where the simulation has put it.
  x?: number;
  y?: number;
}

interface Tie {
  // The simulation puts the dots in the place of their ids.
  readonly source: string | Dot;
  readonly target: string | Dot;
  readonly kind: MemoryEdge['kind'];
}

export interface GraphCanvas {
  show(memories: readonly Memory[], edges: readonly MemoryEdge[]): void;
  look(view: GraphView): void;
  resize(width: number): void;
  /** Brings all dots into sight. */
  fit(): void;
  remove(): void;
}

interface Listeners {
  readonly onHover: (id: string | null) => void;
  /** Null for the ground between the dots. */
  readonly onPress: (id: string | null) => void;
}

const graphHeight = 280;
const dotSize = 4;
/** How far dots push each other away. */
const reach = 40;

/** What a dot is called: a memory without its usual beginning, cut short. */
export function dotLabel(text: string): string {
  const letters = Array.from(text.replace(/^사용자(?:는|의|가)\s+/, ''));
  return letters.length > 16 ? `${letters.slice(0, 15).join('')}…` : letters.join('');
}

const worth = ({ near }: Dot) => 1 + Math.min(4, near.size / 2);
/** Seen from nearer, dots move apart and grow no further: a few of them would fill the graph. */
const shareAt = (zoom: number) => Math.min(1, 1.6 / zoom);
const radiusOf = (dot: Dot) => dotSize * Math.sqrt(worth(dot));
const idOf = (end: string | Dot) => (typeof end === 'string' ? end : end.id);

const dotColour = ({ kind }: Dot, { ember, mana, link, ink2 }: GraphColours) =>
  ({ episode: ember, plan: mana, like: link, fact: ink2, person: ink2 })[kind];
const tieColour = ({ kind }: Tie, { ember, mana, ink3 }: GraphColours) =>
  ({ name: ink3, sitting: ember, meaning: mana })[kind];

/** Draws memories as dots that their links pull together. */
export function makeGraphCanvas(place: HTMLElement, { onHover, onPress }: Listeners): GraphCanvas {
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
  let dots: readonly Dot[] = [];
  const graph = new ForceGraph<Dot, Tie>(place);
  const fit = () => void graph.zoomToFit(isStill ? 0 : 300, 28);
  graph
    .height(graphHeight)
    .backgroundColor('transparent')
    .nodeRelSize(dotSize)
    .nodeVal(worth)
    .nodeLabel(() => '')
    .nodeCanvasObjectMode(() => 'after')
    .linkLineDash(({ kind }) => (kind === 'meaning' ? [2, 2] : null))
    .warmupTicks(isStill ? 200 : 0)
    .cooldownTicks(isStill ? 0 : 200)
    .minZoom(0.3)
    .maxZoom(5)
    // A plain wheel scrolls the page.
    .enableZoomInteraction((event) => event.type !== 'wheel' || event.ctrlKey || event.metaKey)
    .onEngineStop(fit)
    .onZoom(({ k }) => graph.nodeRelSize(dotSize * shareAt(k)))
    .onNodeHover((dot) => onHover(dot?.id ?? null))
    .onNodeClick(({ id }) => onPress(id))
    .onBackgroundClick(() => onPress(null));
  // Else those without links drive each other out of sight.
  graph.d3Force('charge')?.distanceMax(reach);
  return {
    fit,
    resize: (width) => void graph.width(width),
    remove: () => graph._destructor(),
    show(memories, edges) {
      const near = new Map(memories.map(({ id }) => [id, new Set<string>()]));
      for (const { a, b } of edges) {
        near.get(a)?.add(b);
        near.get(b)?.add(a);
      }
      // What was there already stays where it was.
      const places = new Map(dots.map(({ id, x, y }) => [id, { x, y }]));
      dots = memories.map(({ id, text, kind = 'fact' }) => ({
        ...places.get(id),
        id,
        label: dotLabel(text),
        kind,
        near: near.get(id) ?? new Set<string>(),
      }));
      const links = edges.map(({ a, b, kind }) => ({ source: a, target: b, kind }));
      graph.graphData({ nodes: [...dots], links });
    },
    look({ colours, focused, picked }) {
      const isTouched = ({ source, target }: Tie) =>
        focused !== null && (idOf(source) === focused || idOf(target) === focused);
      graph
        .nodeColor((dot) => dotColour(dot, colours))
        .nodeCanvasObject((dot, pen, zoom) => {
          const isNear = focused === null || dot.id === focused || dot.near.has(focused);
          if (!isNear) veil(dot, pen, zoom, colours);
          if (dot.id === picked) ring(dot, pen, zoom, colours);
          if (focused === null ? zoom > 1.6 : isNear) label(dot, pen, zoom, colours);
        })
        .linkColor((tie) => tieColour(tie, colours))
        .linkWidth((tie) => (isTouched(tie) ? 1.8 : tie.kind === 'meaning' ? 0.6 : 0.9))
        .linkVisibility((tie) => focused === null || isTouched(tie));
    },
  };
}

type Pen = CanvasRenderingContext2D;

function circle({ x = 0, y = 0 }: Dot, pen: Pen, radius: number): void {
  pen.beginPath();
  pen.arc(x, y, radius, 0, 2 * Math.PI);
}

function veil(dot: Dot, pen: Pen, zoom: number, { ground }: GraphColours): void {
  circle(dot, pen, Math.max(5, radiusOf(dot) + 0.5) * shareAt(zoom));
  pen.globalAlpha = 0.7;
  pen.fillStyle = ground;
  pen.fill();
  pen.globalAlpha = 1;
}

function ring(dot: Dot, pen: Pen, zoom: number, { ink }: GraphColours): void {
  circle(dot, pen, Math.max(7, radiusOf(dot) + 2) * shareAt(zoom));
  pen.lineWidth = 1.2 / zoom;
  pen.strokeStyle = ink;
  pen.stroke();
}

function label(dot: Dot, pen: Pen, zoom: number, { ink, ground, font }: GraphColours): void {
  const top = (dot.y ?? 0) + Math.max(6, radiusOf(dot) + 3) * shareAt(zoom);
  pen.font = `${11 / zoom}px ${font || 'sans-serif'}`;
  // At the edge it moves inwards, to be read whole.
  const { a: scale, e: left } = pen.getTransform();
  const half = pen.measureText(dot.label).width / 2 + 6 / zoom;
  const x = clamp(dot.x ?? 0, half - left / scale, (pen.canvas.width - left) / scale - half);
  pen.textAlign = 'center';
  pen.textBaseline = 'top';
  // Lines pass behind the words.
  pen.lineJoin = 'round';
  pen.lineWidth = 3 / zoom;
  pen.strokeStyle = ground;
  pen.strokeText(dot.label, x, top);
  pen.fillStyle = ink;
  pen.fillText(dot.label, x, top);
}
