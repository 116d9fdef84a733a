/*
 * A slider with one handle that keeps its value and reports each change. Radix handles pointer and
 * keys; this part adds the number beside the handle, shown only during a drag.
 */
import { Slider as Radix } from 'radix-ui';
import { type ComponentProps, useState } from 'react';
import { classNames } from '../class-names';

export interface SliderProps extends Omit<ComponentProps<'div'>, 'onChange' | 'children'> {
  defaultValue?: number;
  disabled?: boolean;
  min?: number;
  max?: number;
  step?: number;
  /** Side of the handle on which the value stands while it is dragged. */
  tooltipPosition?: 'top' | 'bottom' | 'left' | 'right';
  onChange?: (value: number) => void;
}

/** Starts at `defaultValue` and then keeps its own value. */
export function Slider({
  defaultValue = 0,
  disabled = false,
  min = 0,
  max = 100,
  step = 1,
  tooltipPosition = 'bottom',
  onChange,
  'aria-label': label,
  className,
  ...rest
}: SliderProps) {
  const [value, setValue] = useState(defaultValue);
  // The capture of the pointer is lost when it is released and also when the browser cancels the
  // drag, so the number doesn't stay behind. Changes by keyboard never show it.
  const [isDragged, setDragged] = useState(false);
  // Radix works with a list of values, one for each handle; here it holds one.
  const change = ([next = min]: number[]) => {
    setValue(next);
    onChange?.(next);
  };
  // Other props go to the outer box, but the label goes to the handle, as that is what has the
  // role of a slider.
  return (
    <div {...rest} className={classNames('slider', className)}>
      <Radix.Root
        className="slider-control"
        {...{ disabled, min, max, step }}
        value={[value]}
        onValueChange={change}
        onPointerDown={() => setDragged(true)}
        onLostPointerCapture={() => setDragged(false)}
      >
        <Radix.Track className="slider-track">
          <Radix.Range className="slider-range" />
        </Radix.Track>
        <Radix.Thumb className="slider-handle" aria-label={label}>
          {isDragged && <span className={`slider-tip slider-tip-${tooltipPosition}`}>{value}</span>}
        </Radix.Thumb>
      </Radix.Root>
    </div>
  );
}
