import type { Band } from '../playing/band';
import { useSetting, type NumberSetting } from './setting-kinds';

import './drawn-faders.css';

interface FadersProps {
  readonly band: Band;
  readonly settings: readonly NumberSetting[];
}

/** Sliders that stand side by side, as on a mixing desk. */
export const Faders = ({ band, settings }: FadersProps) => (
  <div className="vk-faders">
    {settings.map((setting) => (
      <Fader key={setting.label} band={band} setting={setting} />
    ))}
  </div>
);

function Fader({ band, setting }: { readonly band: Band; readonly setting: NumberSetting }) {
  const value = useSetting(band, setting);
  const { label, min, max } = setting;
  return (
    <label>
      <output>{value}</output>
      <input
        type="range"
        className="vk-fader"
        data-sfx="off"
        aria-label={label}
        aria-orientation="vertical"
        min={min}
        max={max}
        value={value}
        style={{ '--at': `${((value - min) / (max - min)) * 100}%` }}
        onChange={(event) => setting.write(band, event.currentTarget.valueAsNumber)}
      />
      <span>{label}</span>
    </label>
  );
}
