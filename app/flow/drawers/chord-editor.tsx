import { useEffect, useState } from 'react';

import { Icon } from '~/ui/icon';
import { useKeptFocus } from '~/ui/kept-focus';

import { firstHalfChord } from '../composing/bar-chords';
import { modulo, withSigns } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import type { Band } from '../playing/band';
import type { SongState } from '../song/song-records';
import type { NamedProgression } from '../tables/named-progressions';
import { pitchNames } from '../tables/named-scales';
import { ChoiceRows } from './choice-rows';
import { Legend, legendMarks } from './drawer-pictures';
import { DrawerSection, Told } from './flow-drawer';
import { FoldButton, useFold } from './fold-button';
import { soundingChord } from './setting-lines';
import {
  addChord,
  chooseForm,
  chordChoices,
  formBook,
  removeChord,
  replaceChord,
  type ChordChoice,
  type ProgressionFamily,
} from './harmony-edits';

import './chord-editor.css';

/** Longer progressions are those of bands. Their phrases need all 16, and files keep no other length. */
const mostChords = 8;

/** The progression, chord by chord or by name. */
export function ChordEditor({ band }: { readonly band: Band }) {
  const song = band.song.use();
  const [bar, setBar] = useState(-1);
  const [isBookOpen, setBookOpen] = useFold('forms');
  const { chord, prog } = song;
  // It went with the chords that were there.
  if (bar >= 0 && prog.length === 0) setBar(-1);
  const chosen = bar < prog.length ? bar : -1;
  const isShown = chord && prog.length > 0;
  return (
    <DrawerSection
      title="코드 진행"
      value={<Told band={band} read={(now) => withSigns(soundingChord(now)?.name ?? '')} />}
    >
      {isShown && <ChordRows band={band} song={song} chosen={chosen} onChoose={setBar} />}
      {isShown && chosen >= 0 && <Candidates band={band} song={song} bar={chosen} />}
      {isShown && prog.length <= mostChords && (
        <div className="vk-chips is-apart">
          {prog.length < mostChords && (
            <button
              type="button"
              className="vk-button"
              title="코드 하나 더 — 끝 코드를 한 번 더"
              onClick={() => addChord(band)}
            >
              <Icon id="plus" />
              코드
            </button>
          )}
          {prog.length > 1 && (
            <button
              type="button"
              className="vk-button"
              title="고른 코드(없으면 끝 코드)를 뺀다"
              onClick={() => {
                removeChord(band, chosen < 0 ? prog.length - 1 : chosen);
                setBar(-1);
              }}
            >
              <Icon id="minus" />
              코드
            </button>
          )}
        </div>
      )}
      <Legend marks={[{ text: progressionText(song) }]} />
      {chord && (
        <FoldButton isOpen={isBookOpen} onToggle={setBookOpen}>
          이름 있는 진행
        </FoldButton>
      )}
      {chord && isBookOpen && (
        <>
          {families.map(([family, title]) => (
            <FormRows
              key={family}
              song={song}
              family={family}
              title={title}
              onChoose={(form) => {
                chooseForm(band, form);
                setBar(-1);
              }}
            />
          ))}
        </>
      )}
    </DrawerSection>
  );
}

const families = [
  ['major', '밝은 쪽(장3도)'],
  ['minor', '어두운 쪽(단3도)'],
] as const;

/** Where the progression comes from. */
function progressionText({ chord, prog, hand, autoProg, progName }: SongState): string {
  if (!chord) return '코드 진행이 꺼져 있다';
  if (prog.length === 0) return '재생하면 만들어진다';
  const name = progName && ` (${progName})`;
  if (autoProg && !hand) return `자동${name}`;
  return `직접 고른 진행을 반복${name}. 변화 서랍에서 코드 진행을 연주 중에도로 두면 다시 자동으로 바뀐다`;
}

interface ChordRowsProps {
  readonly band: Band;
  readonly song: SongState;
  readonly chosen: number;
  readonly onChoose: (bar: number) => void;
}

function ChordRows({ band, song, chosen, onChoose }: ChordRowsProps) {
  const sounding = band.view.use((view) => (view.playing ? view.bar : -1));
  return (
    <>
      <div className="vk-chords">
        {song.prog.map((_, bar) => {
          const chord = firstHalfChord(song, bar);
          return (
            <button
              key={bar}
              type="button"
              className={bar === sounding ? 'vk-chord is-now' : 'vk-chord'}
              aria-pressed={bar === chosen}
              aria-current={bar === sounding}
              onClick={() => onChoose(bar === chosen ? -1 : bar)}
            >
              <small>{bar + 1}</small>
              <ChordTones chord={chord} root={song.root} />
              <b>{withSigns(chord.name)}</b>
            </button>
          );
        })}
      </div>
      <Legend
        marks={[
          { text: '근음', path: legendMarks.ring },
          { text: '구성음', path: legendMarks.dot, look: 'is-disc' },
          { text: '안 쓰는 음', path: legendMarks.dash },
          { text: '지금 울리는 코드', path: legendMarks.dot, look: 'is-disc is-now' },
          { text: '누르면 바꿀 후보' },
        ]}
      />
    </>
  );
}

/** The chord on the twelve notes above the tonic. */
const ChordTones = ({ chord, root }: { readonly chord: ChordRecord; readonly root: number }) => (
  <span className="vk-tones" aria-hidden>
    {pitchNames.map((_, step) => {
      const pitch = modulo(root + step, 12);
      const look =
        pitch === chord.root ? 'is-root' : chord.pitches.includes(pitch) ? 'is-tone' : undefined;
      return <i key={step} className={look} />;
    })}
  </span>
);

interface CandidatesProps {
  readonly band: Band;
  readonly song: SongState;
  readonly bar: number;
}

function Candidates({ band, song, bar }: CandidatesProps) {
  const { here, elsewhere } = chordChoices(song, bar);
  const { name: current } = firstHalfChord(song, bar);
  // A chord of another degree changes the rows. The focus goes on from where it stands now.
  const place = useKeptFocus<HTMLDivElement>('[aria-pressed="true"]');
  // Below the sixteen chords of a band they would open out of sight.
  useEffect(() => {
    place.current?.scrollIntoView({ block: 'nearest' });
  }, [place, bar]);
  const chips = (label: string, choices: readonly ChordChoice[]) => (
    <>
      <h4>{label}</h4>
      <div className="vk-chips" role="group" aria-label={label}>
        {choices.map((choice) => (
          <button
            key={`${choice.degree} ${choice.key}`}
            type="button"
            className="vk-chip"
            aria-pressed={choice.name === current}
            onClick={() => replaceChord(band, bar, choice)}
          >
            {withSigns(choice.name)}
          </button>
        ))}
      </div>
    </>
  );
  return (
    <div ref={place}>
      {chips('이 자리', here)}
      {chips('다른 자리', elsewhere)}
    </div>
  );
}

interface FormRowsProps {
  readonly song: SongState;
  readonly family: ProgressionFamily;
  readonly title: string;
  readonly onChoose: (form: NamedProgression) => void;
}

function FormRows({ song, family, title, onChoose }: FormRowsProps) {
  const forms = formBook(family);
  const isNamed = ({ name }: NamedProgression) => song.hand && name === song.progName;
  // Some names are there twice, with other lengths.
  const whole = forms.findIndex(
    (form) => isNamed(form) && form.degrees.length === song.prog.length,
  );
  return (
    <>
      <h4>{title}</h4>
      <ChoiceRows
        label={title}
        rows={forms.map(({ name, degrees }, place) => ({
          value: place,
          label: name,
          help: `${degrees.length}마디`,
        }))}
        chosen={whole < 0 ? forms.findIndex(isNamed) : whole}
        onChoose={(place) => {
          const form = forms[place];
          if (form) onChoose(form);
        }}
      />
    </>
  );
}
