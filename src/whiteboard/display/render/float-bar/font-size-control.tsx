import { Check, ChevronDown, ChevronUp } from 'lucide-react';
import { useState } from 'react';
import { fontSizeList, largerFontSize, parseFontSize, smallerFontSize } from './font-size';

interface FontSizeControlProps {
  /** None when the texts have several. */
  size: number | undefined;
  opensDownwards: boolean;
  onCommit(size: number): void;
  /** Before the bar's own change of the text moves its edge. */
  onStep(): void;
}

/** Pixels between the input and its menu. */
const menuMargin = 12;

export function FontSizeControl({ size, opensDownwards, onCommit, onStep }: FontSizeControlProps) {
  const [overrideFontSize, setOverride] = useState<string>();
  const [isFocusInput, setFocus] = useState(false);
  const [hoverIndex, setHover] = useState<number>();
  const shown = overrideFontSize ?? size?.toString() ?? '';
  const number = parseFontSize(shown);
  const commit = (next: number | undefined) => {
    if (next !== undefined) onCommit(next);
    setOverride(undefined);
    setHover(undefined);
  };
  const step = (next: number | undefined) => {
    onStep();
    commit(next);
  };
  const arrow = (label: string, next: number | undefined, Icon: typeof ChevronUp) => (
    <button
      type="button"
      className="arrow-button"
      aria-label={label}
      disabled={next === undefined}
      onClick={() => step(next)}
    >
      <Icon width={8} height={8} strokeWidth={3} />
    </button>
  );
  return (
    <div className="font-size">
      <input
        className="font-size-input"
        type="text"
        inputMode="numeric"
        aria-label="Font size"
        value={shown}
        onChange={(event) => setOverride(event.target.value)}
        onFocus={() => setFocus(true)}
        onBlur={() => {
          setFocus(false);
          setOverride(undefined);
        }}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
          commit(parseFontSize(shown));
          event.currentTarget.blur();
        }}
      />
      <div className="font-size-buttons">
        {arrow('Larger text', number === undefined ? undefined : largerFontSize(number), ChevronUp)}
        {arrow('Smaller text', number === undefined ? undefined : smallerFontSize(number), ChevronDown)}
      </div>
      {isFocusInput && (
        <div
          className="font-size-menu"
          style={
            opensDownwards
              ? { top: `calc(100% + ${menuMargin}px)` }
              : { bottom: `calc(100% + ${menuMargin}px)` }
          }
          onMouseLeave={() => setHover(undefined)}
          // The input must not lose the focus, and with it this menu, before the click arrives.
          onMouseDown={(event) => event.preventDefault()}
        >
          {fontSizeList.map((listed, i) => (
            <button
              key={listed}
              type="button"
              className={`cell${i === hoverIndex ? ' hover' : ''}`}
              onMouseEnter={() => setHover(i)}
              onClick={() => commit(listed)}
            >
              {listed === Math.trunc(Number(shown)) && <Check className="check" />}
              {listed}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
