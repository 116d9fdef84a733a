import type { Color } from '../../../contract';
import { rgb } from '../shapes/figure';

/** Those of the board's pen that can be read as text. */
const COLORS: readonly Color[] = [
  [0, 0, 0],
  [74, 74, 74],
  [155, 155, 155],
  [208, 2, 27],
  [245, 166, 35],
  [126, 211, 33],
  [0, 115, 255],
  [144, 19, 254],
];

const isSame = (a: Color, b: Color): boolean => a.every((value, i) => value === b[i]);

interface FontColorControlProps {
  color: Color;
  isOpen: boolean;
  onToggle(): void;
  onChoose(color: Color): void;
}

export function FontColorControl({ color, isOpen, onToggle, onChoose }: FontColorControlProps) {
  return (
    <>
      <button
        type="button"
        className={`button normal-button${isOpen ? ' highlight-button' : ''}`}
        title="Text colour"
        aria-label="Text colour"
        onClick={onToggle}
      >
        <span className="font-colors-icon">
          A
          <span className="bar" style={{ background: rgb(color) }} />
        </span>
      </button>
      {isOpen && (
        <div className="font-colors-menu">
          {COLORS.map((choice) => (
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
