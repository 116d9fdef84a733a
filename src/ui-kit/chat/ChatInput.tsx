/*
 * Takes the text of a message and sends it by Enter or by the button. The text belongs to the
 * owner: each change goes out through onText and returns as chatText.
 */
import { type KeyboardEvent, useState } from 'react';
import { Button } from '../base/Button';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { isComposing } from '../inputs/is-composing';

interface ChatInputProps {
  chatText?: string;
  disabled: boolean;
  onText?: (text: string) => unknown;
  send: () => Promise<void>;
}

export function ChatInput({ chatText = '', disabled, onText, send }: ChatInputProps) {
  const [isFocused, setFocused] = useState(false);
  const [isWriting, setWriting] = useState(false);
  const report = () => {
    // Neither the key handler nor the button awaits the promise, so a failed send is caught here
    // and logged.
    send().catch((error: unknown) => console.error('a chat message was not sent', error));
  };
  const press = (event: KeyboardEvent) => {
    // Enter with Shift or Alt is left to the browser, and one that belongs to composing a
    // character must not send.
    if (disabled || event.key !== 'Enter' || isComposing(event) || event.shiftKey || event.altKey) return;
    // Otherwise the browser would also put a line break into the field.
    event.preventDefault();
    if (event.ctrlKey) onText?.(`${chatText}\n`);
    else report();
  };
  return (
    <div className={classNames('chat-input', isFocused && chatText !== '' && 'chat-input-expanded')}>
      <textarea
        className="chat-text"
        aria-label={transI18n('placeholder.input_message')}
        placeholder={transI18n('placeholder.input_message')}
        value={chatText}
        // A field that goes off loses the focus, and the board would take the keys of a half-written sentence.
        disabled={disabled && !isWriting}
        readOnly={disabled}
        aria-disabled={disabled}
        onChange={(event) => onText?.(event.target.value)}
        onKeyDown={press}
        onFocus={() => {
          setFocused(true);
          setWriting(true);
        }}
        onBlur={() => {
          // Text left behind keeps the field expanded after the focus has gone, so isFocused can
          // be true without focus. An empty field shrinks.
          setFocused(chatText !== '');
          setWriting(false);
        }}
      />
      <Button disabled={disabled} onClick={report}>
        {transI18n('send')}
      </Button>
    </div>
  );
}
