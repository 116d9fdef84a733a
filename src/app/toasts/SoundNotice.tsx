import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { useGlobalContext } from '../../stores';
import { Toast, transI18n } from '../../ui-kit';

/**
 * What comes last of a press and of a touch, and the keys: by then the browser has taken it for a gesture, or
 * not. No click follows a touch that the board takes.
 */
const GESTURES = ['click', 'touchend', 'keydown'];

/** A key such as Escape doesn't count. Browsers that can't say so are believed. */
const maySoundPlay = (): boolean => navigator.userActivation?.hasBeenActive ?? true;

/** Stays until the user has done what the browser waits for; the media client starts the sound by itself then. */
export const SoundNotice = observer(function SoundNotice() {
  const { isSoundHeldBack, hideAutoplayNotification } = useGlobalContext();
  useEffect(() => {
    if (!isSoundHeldBack) return;
    const look = () => maySoundPlay() && hideAutoplayNotification();
    const end = new AbortController();
    for (const gesture of GESTURES)
      window.addEventListener(gesture, look, { capture: true, signal: end.signal });
    return () => end.abort();
  }, [isSoundHeldBack, hideAutoplayNotification]);
  if (!isSoundHeldBack) return null;
  return (
    <div className="toasts sound-notice">
      <Toast type="warning">{transI18n('toast.sound_held_back')}</Toast>
    </div>
  );
});
