import { clamp } from '~/base/numbers';
import { Slider } from '~/ui/slider';

import type { Band } from '../playing/band';
import { useSetting, type NumberSetting } from './setting-kinds';

import './drawn-ruler.css';

interface RulerRowProps {
  readonly band: Band;
  readonly setting: NumberSetting;
}

/** A slider on a ruler, with its two ends. */
export function RulerRow({ band, setting }: RulerRowProps) {
  const value = useSetting(band, setting);
  const { label, min, max } = setting;
  return (
    <div className="vk-ruler">
      <Slider
        label={label}
        value={clamp(value, min, max)}
        min={min}
        max={max}
        onChange={(next) => setting.write(band, next)}
      />
      <small>{min}</small>
      <small>{max}</small>
    </div>
  );
}
