import { Slider } from '~/ui/slider';

import type { Band } from '../playing/band';
import { useSetting, type NumberSetting } from './setting-kinds';

import './drawn-ruler.css';

interface RulerProps {
  readonly label: string;
  readonly value: number;
  readonly min?: number;
  readonly max?: number;
  readonly onChange: (value: number) => void;
}

/** A slider on a ruler, with its two ends. */
export const Ruler = ({ label, value, min = 0, max = 100, onChange }: RulerProps) => (
  <div className="vk-ruler">
    <Slider
      label={label}
      value={Math.min(max, Math.max(min, value))}
      min={min}
      max={max}
      onChange={onChange}
    />
    <small>{min}</small>
    <small>{max}</small>
  </div>
);

interface RulerRowProps {
  readonly band: Band;
  readonly setting: NumberSetting;
}

/** A ruler that sets something. */
export function RulerRow({ band, setting }: RulerRowProps) {
  const value = useSetting(band, setting);
  const { label, min, max } = setting;
  const write = (next: number) => setting.write(band, next);
  return <Ruler label={label} value={value} min={min} max={max} onChange={write} />;
}
