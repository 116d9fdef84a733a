import { firefox, type Browser } from 'playwright-core';
import { firefoxPath } from '../../tools/firefox.js';

const PREFERENCES = {
  // A changing colour as camera and a tone as microphone, given without a question.
  'media.navigator.streams.fake': true,
  'media.navigator.permission.disabled': true,
  'media.autoplay.default': 0,
  // A machine with nothing but a loopback interface has no other candidates.
  'media.peerconnection.ice.loopback': true,
};

/** Playwright sends it for every profile, and the Firefox of the distributions doesn't know it. */
const UNKNOWN_COMMAND = 'emulation.setMediaFeaturesOverride';

interface Session {
  send: (command: string, parameters: unknown) => Promise<unknown>;
}

/** Playwright has no setting for it: this reaches for its line to the browser. */
function answerInItsPlace(browser: Browser): void {
  const { _connection } = browser as unknown as {
    _connection: { toImpl(browser: Browser): { _browserSession: Session } };
  };
  const session = _connection.toImpl(browser)._browserSession;
  const send = session.send.bind(session);
  session.send = async (command, parameters) =>
    command === UNKNOWN_COMMAND ? {} : send(command, parameters);
}

/** The machine's own Firefox, for the `browser` of a person. */
export async function launchFirefox(): Promise<Browser> {
  const browser = await firefox.launch({
    channel: 'moz-firefox',
    executablePath: firefoxPath(),
    firefoxUserPrefs: PREFERENCES,
  });
  answerInItsPlace(browser);
  return browser;
}
