/*
 * Lets a font size be typed, picked from a list or stepped with two arrows. Typed text is held
 * here until Enter commits it or the input loses focus, and otherwise the field shows the size
 * that came in. All three ways end in `commit`, which also gives the keyboard back to the text
 * that had it.
 */
import { useRef, useState } from 'react';
import { Icon } from '../icons';
import { fontSizeList, largerFontSize, parseFontSize, smallerFontSize } from './font-size';
import type { BarLabels } from './texts';

interface FontSizeControlProps {
  /** None when the texts have several. */
  size: number | undefined;
  labels: BarLabels;
  opensDownwards: boolean;
  onCommit(size: number): void;
  /** Before the bar's own change of the text moves its edge. */
  onStep(): void;
}

/** Pixels between the input and its menu. */
const menuMargin = 12;

export function FontSizeControl({ size, labels, opensDownwards, onCommit, onStep }: FontSizeControlProps) {
  // The raw text while someone types, which may be no number yet. Undefined means that the field
  // shows `size`.
  const [overrideFontSize, setOverride] = useState<string>();
  const [isFocusInput, setFocus] = useState(false);
  const [hoverIndex, setHover] = useState<number>();
  const input = useRef<HTMLInputElement>(null);
  /** What had the keyboard before the input. */
  const typedInto = useRef<EventTarget>(null);
  // An override of '' still counts, because `??` passes over only null and undefined. The field
  // can thus be emptied while typing.
  const shown = overrideFontSize ?? size?.toString() ?? '';
  // The arrows start from what is shown, even if not committed. At 24 they lead to 32 and 20; at
  // 96 there is no larger one, and with an empty field both are disabled.
  const number = parseFontSize(shown);
  // Undefined changes no text and only drops what was typed, so the field goes back to `size`.
  const commit = (next: number | undefined) => {
    if (next !== undefined) onCommit(next);
    setOverride(undefined);
    setHover(undefined);
    if (!isFocusInput) return;
    // Focusing the textarea already takes the focus from the input. The `blur` below is for when
    // no textarea had it, and closes the list too.
    if (typedInto.current instanceof HTMLTextAreaElement) typedInto.current.focus({ preventScroll: true });
    input.current?.blur();
  };
  const step = (next: number | undefined) => {
    // Must come before the commit: the new size changes the target's rectangle, and the mask has
    // to be set by then or the bar would hide.
    onStep();
    commit(next);
  };
  const arrow = (name: 'larger' | 'smaller', next: number | undefined) => (
    <button
      type="button"
      className="arrow-button"
      aria-label={labels[name]}
      disabled={next === undefined}
      onClick={() => step(next)}
    >
      <Icon name={name} width={8} height={8} strokeWidth={3} />
    </button>
  );
  return (
    <div className="font-size">
      <input
        ref={input}
        className="font-size-input"
        type="text"
        inputMode="numeric"
        aria-label={labels.fontSize}
        value={shown}
        onChange={(event) => setOverride(event.target.value)}
        onFocus={({ relatedTarget }) => {
          // The element that loses the focus, or null if there was none.
          typedInto.current = relatedTarget;
          setFocus(true);
        }}
        onBlur={() => {
          // Leaving the field without Enter discards the typed text.
          setFocus(false);
          setOverride(undefined);
        }}
        onKeyDown={(event) => {
          // During composition Enter confirms the input method's text and is no commit.
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
          // It would be a new line in the text that gets the keyboard back.
          event.preventDefault();
          // Typing 9999 commits 400, and 'abc' commits nothing.
          commit(parseFontSize(shown));
        }}
      />
      <div className="font-size-buttons">
        {arrow('larger', number === undefined ? undefined : largerFontSize(number))}
        {arrow('smaller', number === undefined ? undefined : smallerFontSize(number))}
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
        >
          {fontSizeList.map((listed, i) => (
            <button
              key={listed}
              type="button"
              className={`cell${i === hoverIndex ? ' hover' : ''}`}
              onMouseEnter={() => setHover(i)}
              onClick={() => commit(listed)}
            >
              {listed === Math.trunc(Number(shown)) && <Icon name="check" className="check" />}
              {listed}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
