import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { skip } from 'rxjs';
import { redact } from '../../base/redact';
import { type ToastEntry, useGlobalContext } from '../../stores';
import { Toast, transI18n } from '../../ui-kit';
import { toastEventTable } from './toast-event-table';

/** Turns what the stores report into toasts, as long as it is there. */
function useToastEvents() {
  const { toastEventObserver, addToast } = useGlobalContext();
  useEffect(() => {
    // The subject begins with its last record, whose time is over.
    const events = toastEventObserver.pipe(skip(1)).subscribe((event) => {
      console.log('toastEventObserver evt', redact(event));
      const { eventName, props } = event;
      const row = eventName && toastEventTable.get(eventName);
      if (!row) return;
      const key = row.key?.(props as never) ?? eventName;
      addToast(transI18n(key, row.values?.(props as never)), row.type);
    });
    return () => events.unsubscribe();
  }, [toastEventObserver, addToast]);
}

/** Ms for a letter, and for a Chinese character, which is half a word. */
const LETTER = 60;
const CHARACTER = 180;

/** What says what to do has more to it than a word of news. */
function timeToRead(text: string): number {
  const characters = text.match(/\p{Script=Han}/gu)?.length ?? 0;
  return characters * CHARACTER + (text.length - characters) * LETTER;
}

/** Equal toasts together, in the order of their first. */
function grouped(queue: ToastEntry[]): ToastEntry[][] {
  const groups = new Map<string, ToastEntry[]>();
  for (const toast of queue) {
    const look = `${toast.type} ${toast.desc}`;
    groups.set(look, [...(groups.get(look) ?? []), toast]);
  }
  return [...groups.values()];
}

export const ToastContainer = observer(function ToastContainer() {
  const { toastQueue, removeToast } = useGlobalContext();
  useToastEvents();
  if (!toastQueue.length) return null;
  return (
    <div className="toasts">
      {grouped(toastQueue).map((equals) => {
        // They show as one, for as long as the newest would.
        const { id, desc, type } = equals.at(-1)!;
        return (
          <Toast
            key={id}
            type={type}
            lifetime={timeToRead(desc)}
            closeToast={() => equals.forEach((toast) => removeToast(toast.id))}
          >
            {desc}
          </Toast>
        );
      })}
    </div>
  );
});
