import { hosts } from '../../wire/settings';

interface AreaConfig {
  /** Names of the areas whose servers may carry the messages. */
  areas: string[];
  EVENT_REPORT_DOMAIN: string[];
  EVENT_REPORT_BACKUP_DOMAIN: string[];
}

const EVERYWHERE = ['GLOB'];

const areaConfigOf = (areas: string[]): AreaConfig => ({
  areas,
  EVENT_REPORT_DOMAIN: [hosts.messagingReport],
  EVENT_REPORT_BACKUP_DOMAIN: [hosts.messagingReport],
});

/** Who is logged in where; the running session reads it anew for every connection. */
export class RtmContext {
  /** The token in use; a renewal replaces it while the session goes on. */
  token = '';
  uid = '';
  /** Text of the current login's instance id. */
  sid = '';
  areaConfig = areaConfigOf(EVERYWHERE);

  constructor(readonly appId: string) {}

  setAreaConfig(areas: string[]): void {
    this.areaConfig = areaConfigOf(areas);
  }
}
