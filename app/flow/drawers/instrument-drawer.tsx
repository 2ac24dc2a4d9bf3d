import { Glyph } from '~/ui/icon';
import type { Drawing } from '~/ui/icon-drawings';
import { notice } from '~/ui/notices';
import { SettingSwitch } from '~/ui/settings-rows';

import { instrumentDrawings } from '../tables/instrument-drawings';
import { pickableInstruments, type PickedInstrument } from '../tables/instrument-names';
import { Legend } from './drawer-pictures';
import { DrawerSection, SettingsDrawer, type DrawerProps } from './flow-drawer';
import { applyPicks, clearPicks, togglePick } from './instrument-edits';

const groups: readonly (readonly [name: string, members: readonly PickedInstrument[]])[] = [
  ['건반', ['piano', 'ep', 'dx', 'accordion']],
  ['타악기', ['mallet', 'vibes', 'bell', 'box', 'bowl', 'drum']],
  ['현악기', ['violin', 'strings', 'pizz', 'harp', 'pluck', 'guitar', 'nylon', 'cut', 'bstring']],
  ['관악기', ['flute', 'ocarina', 'clarinet', 'sax', 'trumpet']],
  [
    '전자음',
    [
      'brass',
      'slead',
      'vchop',
      'vibsyn',
      'sawsyn',
      'sqlead',
      'chip',
      'saw',
      'pad',
      'glitch',
      'flow',
    ],
  ],
];

const chipDrawing: Drawing = {
  line: 'M8.5 7.25h7A1.75 1.75 0 0 1 17.25 9v6a1.75 1.75 0 0 1-1.75 1.75h-7A1.75 1.75 0 0 1 6.75 15V9A1.75 1.75 0 0 1 8.5 7.25zM9.5 7.25V4.5M14.5 7.25V4.5M9.5 19.5v-2.75M14.5 19.5v-2.75M6.75 12H4M20 12h-2.75',
};

/** The instruments that new songs and nodes may have. */
export function InstrumentDrawer({ band, onClose }: DrawerProps) {
  const picks = band.song.use((song) => song.inst);
  return (
    <SettingsDrawer
      id="inst"
      band={band}
      title="악기"
      help="고른 악기만 새 곡과 새 노드에 쓴다. 다 비우면 분위기에 맞춰 자동으로 고른다"
      onClose={onClose}
      footer={
        <button
          type="button"
          className="vk-button"
          disabled={picks.length === 0}
          title="놓인 자리와 리듬은 두고, 악기만 고른 것 가운데서 다시 뽑는다"
          onClick={() => applyPicks(band)}
        >
          지금 노드에도 적용
        </button>
      }
    >
      <section>
        <SettingSwitch
          on={picks.length === 0}
          label="자동 선택"
          note="분위기에 맞춰 고른다"
          onToggle={() => {
            if (picks.length > 0) clearPicks(band);
            else notice('악기를 하나라도 고르면 꺼져요', { timeout: 2000 });
          }}
        />
      </section>
      {groups.map(([name, members], place) => {
        const count = members.filter((inst) => picks.includes(inst)).length;
        return (
          <DrawerSection key={name} title={name} value={count > 0 && count}>
            <div className="vk-options" role="group" aria-label={name}>
              {members.map((inst) => (
                <button
                  key={inst}
                  type="button"
                  className="vk-item vk-option"
                  aria-pressed={picks.includes(inst)}
                  onClick={() => togglePick(band, inst)}
                >
                  <Glyph drawing={inst === 'chip' ? chipDrawing : instrumentDrawings[inst]} />
                  <span>{pickableInstruments[inst]}</span>
                </button>
              ))}
            </div>
            {place === 0 && <Legend marks={[{ text: '고른 악기만 새 곡과 새 노드에 쓴다' }]} />}
          </DrawerSection>
        );
      })}
    </SettingsDrawer>
  );
}
