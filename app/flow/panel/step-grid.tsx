import { useEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react';

import type { Board } from '../board/board';
import { voiceOf } from '../board/draw-lights';
import { audioNow } from '../playing/band';
import type { NodeRecord, SongState } from '../song/song-records';
import type { KindColour } from '../tables/kind-colours';
import { editNode, someSteps } from './panel-edits';

import './step-grid.css';

interface StepGridProps {
  readonly board: Board;
  readonly node: NodeRecord;
  readonly label: string;
  /** In which the step lights up that sounds now. */
  readonly colour: KindColour | null;
}

interface RhythmSectionProps extends Pick<StepGridProps, 'board' | 'node' | 'label'> {
  readonly song: SongState;
  /** A button that changes all steps. */
  readonly children: ReactNode;
}

/** A node's rhythm, in steps and in words. */
export const RhythmSection = ({ song, children, ...grid }: RhythmSectionProps) => (
  <section className="vk-rhythm">
    <StepGrid {...grid} colour={voiceOf(song, grid.node)} />
    <div>
      <b>
        {grid.node.len}칸, {grid.node.div}분
      </b>
      {children}
    </div>
  </section>
);

/** The steps of a node as they stand on the board, large enough to press. The arrow keys go from one to the next. */
function StepGrid({ board, node, label, colour }: StepGridProps) {
  const { id, pat } = node;
  const grid = useRef<HTMLDivElement>(null);
  const len = Math.min(16, node.len);
  const [at, setAt] = useState(0);
  const entry = Math.min(at, len - 1);
  useEffect(() => followStep(board, id, grid), [board, id]);

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const step = arrows.get(event.key);
    if (step === undefined) return;
    event.preventDefault();
    const cell = event.currentTarget.children[entry + step];
    if (cell instanceof HTMLElement) cell.focus();
  };
  return (
    <div
      ref={grid}
      className="vk-steps"
      role="group"
      aria-label={label}
      style={colour ? { '--hue': `var(--vk-${colour})` } : undefined}
      onKeyDown={onKeyDown}
    >
      {Array.from({ length: len }, (_, step) => {
        const isOn = (pat & (1 << step)) !== 0;
        return (
          <button
            key={step}
            type="button"
            className={isOn ? 'is-on' : undefined}
            aria-label={`${step + 1}번째 칸, ${isOn ? '켜짐' : '꺼짐'}`}
            tabIndex={step === entry ? 0 : -1}
            onFocus={() => setAt(step)}
            onClick={() => editNode(board, id, { pat: someSteps(pat ^ (1 << step), node.len) })}
          />
        );
      })}
    </div>
  );
}

const arrows = new Map([
  ['ArrowUp', -4],
  ['ArrowDown', 4],
  ['ArrowLeft', -1],
  ['ArrowRight', 1],
]);

/** Marks the step that sounds, with each frame of the board. */
function followStep(
  { band, frames }: Board,
  id: number,
  grid: { readonly current: HTMLDivElement | null },
): () => void {
  let shown: Element | undefined;
  const follow = () => {
    const now = audioNow(band);
    const step = band.view.get().playing
      ? band.nodes.get(id)?.steps.findLast(({ time }) => time <= now)?.step
      : undefined;
    const cell = step === undefined ? undefined : grid.current?.children[step];
    if (cell === shown) return;
    shown?.removeAttribute('data-now');
    cell?.setAttribute('data-now', '');
    shown = cell;
  };
  frames.add(follow);
  return () => {
    frames.delete(follow);
    shown?.removeAttribute('data-now');
  };
}
