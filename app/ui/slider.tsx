interface SliderProps {
  readonly label: string;
  readonly value: number;
  readonly min?: number;
  readonly max?: number;
  readonly step?: number;
  readonly onChange: (value: number) => void;
  /** The pointer let go of it. */
  readonly onRelease?: () => void;
}

/** Sets a number by its place between two ends. It makes no sound of its own. */
export function Slider(props: SliderProps) {
  const { label, value, min = 0, max = 100, step = 1, onChange, onRelease } = props;
  return (
    <input
      type="range"
      className="vk-slider"
      data-sfx="off"
      aria-label={label}
      value={value}
      min={min}
      max={max}
      step={step}
      style={{ '--at': `${((value - min) / (max - min)) * 100}%` }}
      onChange={(event) => onChange(event.currentTarget.valueAsNumber)}
      onPointerUp={onRelease}
    />
  );
}
