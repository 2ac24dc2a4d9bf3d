import { useRef, useState, type ReactNode } from 'react';

import { Glyph, Icon } from '~/ui/icon';
import { Popover } from '~/ui/popover';
import { runAction } from '~/ui/run-action';
import { SettingRow } from '~/ui/settings-rows';
import { Slider } from '~/ui/slider';

import { undoEdit } from '../board/board-undo';
import { ChangeDrawer } from '../drawers/change-drawer';
import { drawerGlyphs, type DrawerKey } from '../drawers/drawer-pictures';
import { EffectDrawer } from '../drawers/effect-drawer';
import { Told, type DrawerProps } from '../drawers/flow-drawer';
import { GenreDrawer } from '../drawers/genre-drawer';
import { HarmonyDrawer } from '../drawers/harmony-drawer';
import { InstrumentDrawer } from '../drawers/instrument-drawer';
import { MixDrawer } from '../drawers/mix-drawer';
import { RhythmDrawer } from '../drawers/rhythm-drawer';
import { shortLines } from '../drawers/setting-lines';
import { labDrawing, LabPanel } from '../lab/lab-panel';
import type { Band } from '../playing/band';
import { clearBoard } from '../playing/playback';
import { pickStore } from '../song/device-choices';
import type { FlowEngine } from './flow-engine';
import { exportSong, importSong } from './song-library';

import './flow-rail.css';

interface RailDrawer {
  readonly id: DrawerKey;
  readonly name: string;
  readonly Drawer: (props: DrawerProps) => ReactNode;
}

/** A drawer is a row here. */
const railDrawers: readonly RailDrawer[] = [
  { id: 'song', name: '장르', Drawer: GenreDrawer },
  { id: 'pitch', name: '화성', Drawer: HarmonyDrawer },
  { id: 'time', name: '리듬', Drawer: RhythmDrawer },
  { id: 'change', name: '변화', Drawer: ChangeDrawer },
  { id: 'sound', name: '믹스', Drawer: MixDrawer },
  { id: 'inst', name: '악기', Drawer: InstrumentDrawer },
  { id: 'fx', name: '효과', Drawer: EffectDrawer },
];

/** What the rail pulls out. */
export type RailKey = DrawerKey | 'lab';

interface FlowRailProps {
  readonly engine: FlowEngine;
  readonly open: RailKey | null;
  readonly onOpen: (drawer: RailKey | null) => void;
}

/** The buttons that pull out the drawers, and below them what is needed less often. */
export function FlowRail({ engine: { band, board, log }, open, onOpen }: FlowRailProps) {
  const opened = railDrawers.find(({ id }) => id === open);
  return (
    <>
      <nav className="vk-flow-rail" aria-label="조작">
        {railDrawers.map((drawer) => (
          <DrawerBead
            key={drawer.id}
            band={band}
            drawer={drawer}
            isOpen={drawer.id === open}
            onPress={() => onOpen(drawer.id === open ? null : drawer.id)}
          />
        ))}
        <span className="vk-rail-gap" />
        <button
          type="button"
          className="vk-button is-icon"
          aria-label="되돌리기"
          title="되돌리기 (Ctrl Z) — 노드, 연결"
          onClick={() => undoEdit(board)}
        >
          <Icon id="undo" />
        </button>
        <button
          type="button"
          className="vk-button is-icon"
          aria-expanded={open === 'lab'}
          aria-label="시험"
          title="시험 — 새 기능을 켜고 끄며 들어 본다"
          onClick={() => onOpen(open === 'lab' ? null : 'lab')}
        >
          <Glyph drawing={labDrawing} size={16} />
        </button>
        <MoreButton band={band} />
      </nav>
      {opened && <opened.Drawer key={opened.id} band={band} onClose={() => onOpen(null)} />}
      {open === 'lab' && <LabPanel log={log} onClose={() => onOpen(null)} />}
    </>
  );
}

interface DrawerBeadProps {
  readonly band: Band;
  readonly drawer: RailDrawer;
  readonly isOpen: boolean;
  readonly onPress: () => void;
}

function DrawerBead({ band, drawer: { id, name }, isOpen, onPress }: DrawerBeadProps) {
  const isHeld = band.view.use((view) => id === 'fx' && view.held !== null);
  return (
    <button
      type="button"
      className={isHeld ? 'vk-bead is-held' : 'vk-bead'}
      aria-expanded={isOpen}
      onClick={onPress}
    >
      <Glyph drawing={drawerGlyphs[id]} />
      <b>{name}</b>
      <small>
        <Told band={band} read={shortLines[id]} />
      </small>
    </button>
  );
}

function MoreButton({ band }: { readonly band: Band }) {
  const [button, setButton] = useState<Element | null>(null);
  const { count } = pickStore.use();
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <input
        ref={chooser}
        type="file"
        accept=".json"
        aria-label="구성 파일"
        hidden
        onChange={({ currentTarget }) => {
          const file = currentTarget.files?.[0];
          // Emptied, so that the same file can be chosen again.
          currentTarget.value = '';
          if (file) void runAction('구성 가져오기', () => importSong(band, file));
        }}
      />
      <button
        type="button"
        className="vk-button is-icon"
        aria-haspopup="dialog"
        aria-expanded={button !== null}
        aria-label="더 보기"
        title="더 보기"
        onClick={(event) => setButton(event.currentTarget)}
      >
        <Icon id="more" />
      </button>
      {button && (
        <Popover label="더 보기" at={button} onClose={() => setButton(null)}>
          <button
            type="button"
            className="vk-item vk-flow-clear"
            onClick={() => {
              clearBoard(band);
              setButton(null);
            }}
          >
            비움 — 노드를 다 치운다
          </button>
          <SettingRow label="개수" note={`새 곡에 노드 ${count}개쯤`}>
            <Slider
              label="개수"
              min={3}
              max={24}
              value={count}
              onChange={(next) => pickStore.set((pick) => ({ ...pick, count: next }))}
            />
          </SettingRow>
          <button
            type="button"
            className="vk-item vk-flow-clear"
            onClick={() => {
              exportSong(band);
              setButton(null);
            }}
          >
            구성 내보내기
          </button>
          <button
            type="button"
            className="vk-item vk-flow-clear"
            onClick={() => {
              chooser.current?.click();
              setButton(null);
            }}
          >
            구성 가져오기
          </button>
        </Popover>
      )}
    </>
  );
}
