import { type CSSProperties, useState } from 'react';
import { classNames } from '../class-names';
import { useWatch } from '../hooks/useWatch';
import { transI18n } from '../i18n/translator';
import { Slider } from '../inputs/Slider';
import { type ToolButtonProps, ToolChooser } from './ToolChooser';

const PALETTE = [
  '#ffffff',
  '#9b9b9b',
  '#4a4a4a',
  '#000000',
  '#d0021b',
  '#f5a623',
  '#f8e71c',
  '#7ed321',
  '#9013fe',
  '#50e3c2',
  '#0073ff',
  '#ffc8e2',
];

export interface ColorsProps extends ToolButtonProps {
  /** Already translated. */
  label?: string;
  colors?: string[];
  activeColor?: string;
  /** Width of the stroke. */
  colorSliderMin?: number;
  colorSliderMax?: number;
  colorSliderDefault?: number;
  colorSliderStep?: number;
  onClick?: (color: string) => void;
  onSliderChange?: (value: number) => void;
  hover?: boolean;
}

/** A caller's own colour is called by its code. */
const nameOf = (color: string) => (PALETTE.includes(color) ? transI18n(`palette.${color}`) : color);

const inColor = (color: string) => ({ '--swatch': color }) as CSSProperties;

export function Colors({
  label,
  colors = PALETTE,
  activeColor = '#7ed321',
  colorSliderMin = 0,
  colorSliderMax = 100,
  colorSliderDefault = 50,
  colorSliderStep = 1,
  onClick,
  onSliderChange,
  hover: _hover,
  ...rest
}: ColorsProps) {
  const [isOpen, setOpen] = useState(false);
  // The slider goes when the panel closes, and comes back where it was left, unless the owner knows better.
  const [width, setWidth] = useState<number>();
  useWatch(colorSliderDefault, () => setWidth(undefined));
  const slide = (value: number) => {
    setWidth(value);
    onSliderChange?.(value);
  };
  const choose = (color: string) => {
    setOpen(!isOpen);
    onClick?.(color);
  };
  const panel = (
    <>
      <Slider
        aria-label={label}
        min={colorSliderMin}
        max={colorSliderMax}
        defaultValue={width ?? colorSliderDefault}
        step={colorSliderStep}
        onChange={slide}
      />
      <div className="swatches">
        {colors.map((color) => (
          <button
            key={color}
            type="button"
            aria-label={nameOf(color)}
            aria-pressed={color === activeColor}
            className={classNames('swatch', color === activeColor && 'active')}
            style={inColor(color)}
            onClick={() => choose(color)}
          />
        ))}
      </div>
    </>
  );
  return (
    <ToolChooser {...rest} kind="colors" {...{ label, isOpen, panel }} onOpenChange={setOpen}>
      <span className="color-dot" style={inColor(activeColor)} />
    </ToolChooser>
  );
}
