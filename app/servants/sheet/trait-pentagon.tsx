import { useState, type KeyboardEvent, type PointerEvent } from 'react';

import { clamp } from '~/base/numbers';
import { useBond } from '~/guild/heart/bond';
import { decayFeeling, useFeeling } from '~/guild/heart/feeling';
import {
  shiftedTraits,
  traitLevel,
  traitLevels,
  traitLevelWord,
  traitShiftWords,
  traitTable,
  traitValue,
} from '~/guild/heart/traits';
import {
  traitKeys,
  type ServantRecord,
  type TraitKey,
  type Traits,
} from '~/guild/people/servant-record';
import { saveTrait } from '~/guild/people/servant-edits';
import { useNow } from '~/ui/relative-time';

import {
  axisNear,
  levelNear,
  outerRadius,
  pointAt,
  polygonPoints,
  radiusOf,
  type Point,
} from './pentagon-shape';
import { SheetError } from './sheet-group';

/** A servant's character, as the user sets it and as the moment shifts it. */
export function TraitsPanel({ servant }: { readonly servant: ServantRecord }) {
  const { id, traits } = servant;
  const [error, setError] = useState('');
  const now = useNow();
  const moment = {
    feeling: decayFeeling(useFeeling(id), now),
    stage: useBond(id).stage,
    hour: new Date(now).getHours(),
  };
  const pick = async (key: TraitKey, level: number) => {
    setError('');
    try {
      await saveTrait(id, key, level);
    } catch {
      setError('기질을 저장하지 못했어요.');
    }
  };
  return (
    <>
      <TraitPentagon
        traits={traits}
        now={shiftedTraits(traits, moment)}
        nowText={traitShiftWords(moment)}
        onPick={pick}
      />
      <SheetError text={error} />
    </>
  );
}

interface TraitPentagonProps {
  readonly traits: Traits | undefined;
  /** The same as it shows at the moment. */
  readonly now: Traits;
  readonly nowText: string;
  /** Completes when the level is saved, or couldn't be. */
  readonly onPick: (key: TraitKey, level: number) => Promise<void>;
}

const box = { x: -170, y: -132, width: 340, height: 250 };

/** Where the pointer is in the drawing's units. */
function pointerIn({ currentTarget, clientX, clientY }: PointerEvent<SVGSVGElement>): Point {
  const { left, top, width, height } = currentTarget.getBoundingClientRect();
  return {
    x: box.x + ((clientX - left) * box.width) / width,
    y: box.y + ((clientY - top) * box.height) / height,
  };
}

const steps: ReadonlyMap<string, number> = new Map([
  ['ArrowUp', 1],
  ['ArrowRight', 1],
  ['ArrowDown', -1],
  ['ArrowLeft', -1],
]);

/** Five axes with a corner on each, which the pointer drags and the arrow keys move. */
function TraitPentagon({ traits, now, nowText, onPick }: TraitPentagonProps) {
  const [drag, setDrag] = useState<{ readonly axis: number; readonly level: number } | null>(null);
  const [focused, setFocused] = useState<number | null>(null);
  const [hovered, setHovered] = useState<number | null>(null);
  const stored = traitKeys.map((key) => traitLevel(traits, key));
  const levels = stored.map((level, axis) => (drag?.axis === axis ? drag.level : level));
  const active = drag?.axis ?? focused ?? hovered;
  const activeKey = active === null ? undefined : traitKeys[active];

  const follow = (event: PointerEvent<SVGSVGElement>) => {
    const point = pointerIn(event);
    if (drag) setDrag({ axis: drag.axis, level: levelNear(point, drag.axis) });
    else if (event.pointerType === 'mouse') setHovered(axisNear(point));
  };
  const drop = async () => {
    const key = drag && traitKeys[drag.axis];
    // The corner stays where it was dropped until that is saved.
    if (drag && key && drag.level !== stored[drag.axis]) await onPick(key, drag.level);
    setDrag(null);
  };
  const step = (event: KeyboardEvent, key: TraitKey) => {
    const change = steps.get(event.key);
    if (change === undefined) return;
    event.preventDefault();
    const before = traitLevel(traits, key);
    const level = clamp(before + change, -2, 2);
    if (level !== before) void onPick(key, level);
  };
  return (
    <>
      <svg
        className="vk-traits"
        viewBox={`${box.x} ${box.y} ${box.width} ${box.height}`}
        role="group"
        aria-label="기질"
        data-swipe-lock
        onPointerDown={(event) => {
          if (event.button !== 0) return;
          event.currentTarget.setPointerCapture(event.pointerId);
          const point = pointerIn(event);
          const axis = axisNear(point);
          setDrag({ axis, level: levelNear(point, axis) });
        }}
        onPointerMove={follow}
        onPointerUp={() => void drop()}
        onPointerCancel={() => setDrag(null)}
        onPointerLeave={() => setHovered(null)}
      >
        {traitLevels.map((level) => (
          <polygon
            key={level}
            className={level === 0 ? 'is-ring is-even' : 'is-ring'}
            points={polygonPoints(traitKeys.map(() => level))}
          />
        ))}
        {traitKeys.map((key, axis) => {
          const { x, y } = pointAt(axis, outerRadius);
          return <line key={key} className="is-ring" x2={x} y2={y} />;
        })}
        <polygon
          className="is-now"
          points={polygonPoints(traitKeys.map((key) => traitValue(now, key)))}
        />
        <polygon className="is-shape" points={polygonPoints(levels)} />
        {traitKeys.map((key, axis) => {
          const level = levels[axis] ?? 0;
          const isOn = axis === active;
          const { x, y } = pointAt(axis, radiusOf(level));
          return (
            <g key={key} className={isOn ? 'is-on' : undefined}>
              <AxisLabel
                axis={axis}
                name={traitTable[key].name}
                word={traitLevelWord(key, level)}
              />
              <circle
                cx={x}
                cy={y}
                r={isOn ? 7 : 5}
                tabIndex={0}
                role="slider"
                aria-label={traitTable[key].name}
                aria-valuemin={-2}
                aria-valuemax={2}
                aria-valuenow={level}
                aria-valuetext={traitLevelWord(key, level)}
                onFocus={() => setFocused(axis)}
                onBlur={() => setFocused(null)}
                onKeyDown={(event) => step(event, key)}
              />
            </g>
          );
        })}
      </svg>
      <p className="vk-hint">
        {activeKey
          ? `${traitTable[activeKey].name} — ${traitTable[activeKey].hint}`
          : nowText
            ? `점선은 지금 — ${nowText}`
            : '꼭짓점을 끌어 정해요'}
      </p>
    </>
  );
}

interface AxisLabelProps {
  readonly axis: number;
  readonly name: string;
  readonly word: string;
}

function AxisLabel({ axis, name, word }: AxisLabelProps) {
  const { x, y } = pointAt(axis, outerRadius + 18);
  const anchor = Math.abs(x) < 4 ? 'middle' : x > 0 ? 'start' : 'end';
  const shift = y < -outerRadius ? -12 : y > 0 ? 6 : -4;
  return (
    <text x={x} y={y + shift} textAnchor={anchor}>
      <tspan>{name}</tspan>
      <tspan className="is-word" x={x} dy="1.3em">
        {word}
      </tspan>
    </text>
  );
}
