export type ClientMode = 'rtc' | 'live';

export type ClientRole = 'audience' | 'host';

export interface ClientRoleOptions {
  /** 1 low latency, 2 very low. */
  level?: 1 | 2;
}
