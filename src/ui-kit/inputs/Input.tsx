/*
 * A text field whose value belongs to the caller, with room for something before and after it and
 * a message when the text breaks a rule. Each change is checked first and then handed on, whether
 * it fits or not. The field itself remembers only whether it has the focus and whether the last
 * typed text was wrong; both become classes of the frame around it.
 */
import {
  type ChangeEvent,
  type ComponentProps,
  type FocusEvent,
  type ReactNode,
  useId,
  useState,
} from 'react';
import { classNames } from '../class-names';

export interface InputProps extends Omit<ComponentProps<'input'>, 'prefix' | 'value'> {
  /** Names the field: a text or a picture before it. */
  prefix?: ReactNode;
  /**
   * In pixels, and without effect where there is no prefix.
   */
  inputPrefixWidth?: number;
  suffix?: ReactNode;
  value?: string;
  /** What a text must match. It never keeps anybody from typing. */
  rule?: RegExp;
  /**
   * Appears only while the typed text breaks `rule`, so it needs one to show at all.
   */
  errorMsg?: string;
  errorMsgPositionLeft?: number;
}

export function Input({
  type = 'text',
  placeholder = '',
  prefix,
  inputPrefixWidth = 75,
  suffix,
  disabled = false,
  value = '',
  rule,
  errorMsg,
  errorMsgPositionLeft = 0,
  onFocus,
  onBlur,
  onChange,
  className,
  ...rest
}: InputProps) {
  const [isFocused, setFocused] = useState(false);
  // Decided as somebody types: a text that the caller puts in by `value` is not checked.
  const [isWrong, setWrong] = useState(false);
  const errorId = useId();
  // The caller's handlers for focus, blur and change are called from these, as the field's own
  // take their places on the element.
  const focus = (event: FocusEvent<HTMLInputElement>) => {
    setFocused(true);
    onFocus?.(event);
  };
  const blur = (event: FocusEvent<HTMLInputElement>) => {
    setFocused(false);
    onBlur?.(event);
  };
  const change = (event: ChangeEvent<HTMLInputElement>) => {
    // An empty text is never wrong. With the rule /^\d+$/, "12" is found at 0 and passes, while
    // "12a" gives -1 and is marked.
    const text = event.target.value;
    // `search` and not `test`: a rule with the flag "g" would remember where it stopped.
    if (rule) setWrong(text !== '' && text.search(rule) < 0);
    onChange?.(event);
  };
  return (
    <div className="input-field">
      <label
        className={classNames(
          'input-wrapper',
          isFocused && 'input-wrapper-focused',
          disabled && 'input-wrapper-disabled',
          isWrong && 'input-wrapper-error',
        )}
      >
        {prefix && (
          <span className="input-prefix" style={{ width: inputPrefixWidth }}>
            {prefix}
          </span>
        )}
        <input
          {...rest}
          {...{ type, placeholder, disabled, value }}
          className={classNames('input', className)}
          aria-invalid={isWrong || undefined}
          aria-describedby={isWrong ? errorId : undefined}
          onFocus={focus}
          onBlur={blur}
          onChange={change}
        />
        {suffix && <span className="input-suffix">{suffix}</span>}
      </label>
      {isWrong && errorMsg && (
        <div
          id={errorId}
          role="alert"
          className="input-error-msg"
          style={{ paddingLeft: errorMsgPositionLeft }}
        >
          {errorMsg}
        </div>
      )}
    </div>
  );
}
