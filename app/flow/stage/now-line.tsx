import { useEffect, useState } from 'react';

import { firstHalfChord } from '../composing/bar-chords';
import { withSigns } from '../harmony/pitch-sets';
import { linesText } from '../drawers/setting-lines';
import { barLength } from '../playing/bar-grid';
import { audioNow, type Band } from '../playing/band';
import { sectionNames } from '../playing/section-change';
import { followsArc, followsForm, formPartNames } from '../playing/song-form';

import './now-line.css';

/** Above the board: the progression with the chord that sounds, and where in the song the band is. */
export function NowLine({ band }: { readonly band: Band }) {
  const moving = useMoving(band);
  const isEmpty = band.song.use((song) => song.nodes.length === 0);
  if (isEmpty) return null;
  return (
    <p className="vk-now-line" aria-hidden>
      <span>
        <Progression band={band} />
        {moving.key && <em>{withSigns(moving.key)}</em>}
      </span>
      <span>{moving.flow}</span>
    </p>
  );
}

function Progression({ band }: { readonly band: Band }) {
  const song = band.song.use();
  const sounding = band.view.use((view) => (view.playing ? view.bar : -1));
  const { chord, prog, progName } = song;
  const chords = chord ? prog : [];
  const title = chords.length > 0 ? progName : chord ? '코드' : '코드 없음';
  return (
    <>
      {chords.map((_, bar) => (
        <i key={bar} {...(bar === sounding && { ref: keepInSight, className: 'is-now' })}>
          {withSigns(firstHalfChord(song, bar).name)}
        </i>
      ))}
      {[title, linesText(song)].filter(Boolean).join(', ')}
    </>
  );
}

/** Long progressions move on with the chord that sounds, and show what comes next. */
function keepInSight(chord: HTMLElement | null): void {
  const line = chord?.parentElement;
  if (line) line.scrollLeft = chord.offsetLeft - line.offsetLeft - 0.7 * line.clientWidth;
}

interface Moving {
  /** A change of key that is being heard. */
  readonly key: string;
  readonly flow: string;
}

/** What changes with the audio clock and not with the song. */
function useMoving(band: Band): Moving {
  const playing = band.view.use((view) => view.playing);
  const [moving, setMoving] = useState<Moving>({ key: '', flow: '' });
  useEffect(() => {
    const look = () => {
      const next = playing ? movingOf(band) : { key: '', flow: '' };
      setMoving((now) => (now.key === next.key && now.flow === next.flow ? now : next));
    };
    look();
    if (!playing) return undefined;
    const timer = setInterval(look, 250);
    return () => clearInterval(timer);
  }, [band, playing]);
  return moving;
}

function movingOf(band: Band): Moving {
  const { tempoFactor, form, section, tension, view, song } = band;
  const { keyChange: mod } = view.get();
  const { plan } = band.conductor.get();
  const now = audioNow(band);
  const isHeard = mod && now >= mod.time - 0.15 && now < mod.time + 4 * barLength(band);
  const part = followsForm(band) && isPart(form.part) ? `${formPartNames[form.part]} ` : '';
  const flow = [
    tempoFactor < 1 ? 'rit.' : tempoFactor > 1 && 'accel.',
    song.get().layers && part + sectionNames[section.name],
    (plan || followsArc(band)) &&
      `고조 ${Math.round(tension.level * 100)}${tension.rising ? '↗' : '↘'}`,
    plan && `지휘${plan.say && ` 「${plan.say}」`}`,
  ];
  return { key: isHeard ? mod.name : '', flow: flow.filter(Boolean).join(', ') };
}

const isPart = (part: string): part is keyof typeof formPartNames =>
  Object.hasOwn(formPartNames, part);
