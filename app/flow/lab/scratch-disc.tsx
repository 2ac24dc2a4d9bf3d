import { useEffect, useRef, useState, type KeyboardEvent, type PointerEvent } from 'react';

import { modulo } from '../harmony/pitch-sets';
import type { Band } from '../playing/band';
import { labStore } from '../song/device-choices';
import { moveRecord } from '../sound/scratch-plug';
import { RecordHand, turnTime } from './record-hand';

import './scratch-disc.css';

/** The record on the board with which the lab lets the music be scratched. */
export function ScratchDisc({ band }: { readonly band: Band }) {
  const isOn = labStore.use(({ scratch }) => scratch);
  return isOn && <Disc band={band} />;
}

/** What an arrow key turns the record by. */
const flicks: Readonly<Partial<Record<string, number>>> = {
  ArrowRight: 1 / 12,
  ArrowUp: 1 / 12,
  ArrowLeft: -1 / 12,
  ArrowDown: -1 / 12,
};

function Disc({ band }: { readonly band: Band }) {
  const playing = band.view.use((view) => view.playing);
  const [isHeld, setIsHeld] = useState(false);
  const [hand] = useState(
    () =>
      new RecordHand((move) => {
        if (band.sound) moveRecord(band.sound, move);
      }),
  );
  const platter = useRef<SVGGElement>(null);
  const turning = useRef<Animation>(null);

  useEffect(() => {
    const turn = platter.current?.animate([{ rotate: '0turn' }, { rotate: '1turn' }], {
      duration: turnTime,
      iterations: Infinity,
    });
    turn?.pause();
    turning.current = turn ?? null;
    return () => turn?.cancel();
  }, []);
  useEffect(() => {
    const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
    if (playing && !isHeld && !isStill) turning.current?.play();
    else turning.current?.pause();
  }, [playing, isHeld]);
  // Whoever leaves lets go.
  useEffect(() => (isHeld ? () => hand.letGo() : undefined), [hand, isHeld]);

  const show = (turns: number) => {
    const turn = turning.current;
    if (turn) turn.currentTime = modulo(Number(turn.currentTime) + turns * turnTime, turnTime);
  };
  const take = (angle: number, time: number): boolean => {
    if (!band.sound?.scratch.record) return false;
    hand.take(angle, time);
    setIsHeld(true);
    return true;
  };
  const letGo = () => setIsHeld(false);

  const onPointerDown = (event: PointerEvent<HTMLElement>) => {
    event.stopPropagation();
    if (isHeld || event.button !== 0 || !take(angleOf(event), event.timeStamp)) return;
    event.currentTarget.setPointerCapture(event.pointerId);
  };
  const onPointerMove = (event: PointerEvent<HTMLElement>) => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
    show(hand.turnTo(angleOf(event), event.timeStamp));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const turns = flicks[event.key];
    if (turns === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    if (isHeld || take(0, event.timeStamp)) show(hand.flick(turns, event.timeStamp));
  };
  return (
    <div
      className={`vk-scratch${isHeld ? ' is-held' : ''}`}
      role="slider"
      tabIndex={0}
      aria-label="스크래치"
      aria-valuemin={-1}
      aria-valuemax={1}
      aria-valuenow={playing && !isHeld ? 1 : 0}
      aria-valuetext={isHeld ? '손에 잡힘' : playing ? '도는 중' : '멈춤'}
      title="잡고 돌리면 스크래치 — 시계 방향이 앞으로, 반대가 뒤로"
      data-swipe-lock
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onLostPointerCapture={letGo}
      onKeyDown={onKeyDown}
      onKeyUp={letGo}
      onBlur={letGo}
    >
      <svg viewBox="-50 -50 100 100" aria-hidden>
        <g ref={platter} className="vk-scratch-rot">
          <circle className="is-disc" r={50} />
          <circle className="is-groove" r={41} />
          <circle className="is-groove" r={34} />
          <circle className="is-groove" r={27} />
          <circle className="is-label" r={17} />
          <path className="is-mark" d="M0-12v5M0-47v8" />
          <circle className="is-hole" r={2} />
        </g>
      </svg>
    </div>
  );
}

function angleOf({ currentTarget, clientX, clientY }: PointerEvent<HTMLElement>): number {
  const { left, top, width, height } = currentTarget.getBoundingClientRect();
  return Math.atan2(clientY - top - height / 2, clientX - left - width / 2);
}
