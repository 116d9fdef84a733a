/*
 * Shows a button with the current text colour and, while open, a menu of colours to choose from.
 * It keeps no state: the caller says whether the menu is open and which colour is current, and
 * hears of clicks.
 */
import type { Color } from '../../../primitives';
import { rgb } from '../shapes/figure';

/**
 * Colours are arrays, so two equal ones may be different objects and `===` would not mark the
 * current choice.
 */
const isSame = (a: Color, b: Color): boolean => a.every((value, i) => value === b[i]);

interface FontColorControlProps {
  label: string;
  colors: readonly Color[];
  color: Color;
  isOpen: boolean;
  onToggle(): void;
  /**
   * Choosing does not close the menu; that is left to the caller.
   */
  onChoose(color: Color): void;
}

export function FontColorControl({
  label,
  colors,
  color,
  isOpen,
  onToggle,
  onChoose,
}: FontColorControlProps) {
  return (
    <>
      <button
        type="button"
        className={`button normal-button${isOpen ? ' highlight-button' : ''}`}
        title={label}
        aria-label={label}
        onClick={onToggle}
      >
        <span className="font-colors-icon">
          A
          <span className="bar" style={{ background: rgb(color) }} />
        </span>
      </button>
      {isOpen && (
        <div className="font-colors-menu">
          {colors.map((choice) => (
            <button
              key={choice.join()}
              type="button"
              className={`font-color-button ${isSame(choice, color) ? 'font-color-selected' : 'font-color-not-selected'}`}
              aria-label={rgb(choice)}
              aria-pressed={isSame(choice, color)}
              onClick={() => onChoose(choice)}
            >
              <span className="core" style={{ background: rgb(choice) }} />
            </button>
          ))}
        </div>
      )}
    </>
  );
}
