import { offerGlobals } from '../base/offer-globals';
import { EventReporter } from './base/event-reporter';
import './logging/kept-lines';

/** What the session core has once per page. Loading this module makes it. */

declare global {
  // eslint-disable-next-line no-var
  var isDesktopShell: boolean | undefined;
  // eslint-disable-next-line no-var
  var platform: 'Desktop' | 'Web' | undefined;
}

offerGlobals({ platform: globalThis.isDesktopShell ? 'Desktop' : 'Web' });

export const reportService = new EventReporter('rte');

/** The media service hands this record to its engine. `appScenario` is the room type. */
export const rtcScenario = {
  'rtc.report_app_scenario': { appScenario: 0, serviceType: 0, appVersion: '1.1.0' },
};

/** Of the session manager built last. */
export const appRecord = { appId: '', sdkDomain: '' };
