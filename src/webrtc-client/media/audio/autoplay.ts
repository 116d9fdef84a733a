import { audioContextEvents } from './audio-context';
import { getAudioElementPlayer } from './audio-element-player';

/** The first of these lets sound start, whatever was refused before. */
const UNLOCKING_GESTURES = ['mousedown', 'touchstart', 'keydown'];

/**
 * Tells when the browser refuses to play sound before the user's first gesture. Elements and audio
 * graph report every start that was refused; the user is to be asked once, until the next gesture.
 */
export function onAudioAutoplayFailed(tell: () => void): void {
  let wasTold = false;
  const report = () => {
    if (wasTold) return;
    wasTold = true;
    const gesture = new AbortController();
    const forget = () => {
      wasTold = false;
      gesture.abort();
    };
    for (const event of UNLOCKING_GESTURES)
      window.addEventListener(event, forget, { capture: true, signal: gesture.signal });
    tell();
  };
  getAudioElementPlayer().onAutoplayFailed = report;
  audioContextEvents.on('autoplay-failed', report);
}
