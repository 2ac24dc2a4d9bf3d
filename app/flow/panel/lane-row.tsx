import { Fragment } from 'react';

import { Glyph } from '~/ui/icon';
import { Radio, RadioGroup } from '~/ui/radio-group';

import { DrawerSection } from '../drawers/flow-drawer';
import { halfNote } from '../song/song-theme';
import { halfNoteDrawing } from '../tables/score-drawings';
import type { Chip, Lane } from './node-lanes';

import './lane-row.css';

const shapes = {
  box: 'vk-choice',
  chips: 'vk-chips',
  marks: 'vk-chips is-marks',
  pictures: 'vk-badges',
} as const;

/** What is set of a node, in a row. */
export const LaneRow = ({ lane }: { readonly lane: Lane }) => (
  <div className="vk-lane">
    <span>{lane.label}</span>
    <div>
      {lane.words && (
        <p title={lane.help}>
          <ScoreText text={lane.words} />
        </p>
      )}
      {lane.chips.length > 0 && <LaneChips lane={lane} />}
      {lane.chosenWords && <p>{lane.chosenWords}</p>}
    </div>
  </div>
);

/** The same with small pictures, below a title that says what is chosen. */
export const PictureLane = ({ lane }: { readonly lane: Lane }) => (
  <DrawerSection title={lane.label} value={lane.chips.find(({ isOn }) => isOn)?.text}>
    <LaneChips lane={lane} />
  </DrawerSection>
);

function LaneChips({ lane: { label, chips, look, isMany } }: { readonly lane: Lane }) {
  if (isMany) {
    return (
      <div className={shapes[look]} role="group" aria-label={label}>
        {chips.map((chip) => (
          <button
            key={chip.text}
            type="button"
            className="vk-chip"
            aria-pressed={chip.isOn}
            title={chip.help}
            aria-label={chipName(chip, look)}
            onClick={chip.choose}
          >
            {chip.text}
          </button>
        ))}
      </div>
    );
  }
  // A length of 5 steps is none of those that can be chosen: the focus then enters at the first.
  const entry = chips.find(({ isOn }) => isOn) ?? chips[0];
  return (
    <RadioGroup label={label} className={shapes[look]}>
      {chips.map((chip) => (
        <Radio
          key={chip.text}
          className={look === 'chips' || look === 'marks' ? 'vk-chip' : undefined}
          chosen={chip.isOn}
          onChoose={chip.choose}
          tabIndex={chip === entry ? 0 : -1}
          title={chip.help ?? (chip.drawing && chip.text)}
          style={chip.colour && { '--hue': `var(--vk-${chip.colour})` }}
          aria-label={chipName(chip, look)}
        >
          <ChipFace chip={chip} />
        </Radio>
      ))}
    </RadioGroup>
  );
}

/** Pictures need a name in words, and so do the marks of a score, whose help begins with it. */
function chipName({ text, help, drawing }: Chip, look: Lane['look']): string | undefined {
  if (drawing) return text;
  const name = look === 'marks' ? help?.split(' — ')[0] : undefined;
  return name && name !== text ? `${text} ${name}` : undefined;
}

const ScoreText = ({ text }: { readonly text: string }) =>
  text.split(halfNote).map((part, place) => (
    <Fragment key={place}>
      {place > 0 && <Glyph drawing={halfNoteDrawing} size={14} />}
      {part}
    </Fragment>
  ));

const ChipFace = ({ chip: { text, drawing, colour } }: { readonly chip: Chip }) =>
  drawing ? (
    <Glyph drawing={drawing} />
  ) : (
    <>
      {colour && <i className="vk-grain" />}
      {text}
    </>
  );
