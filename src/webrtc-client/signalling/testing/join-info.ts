import type { JoinInfo } from '../../foundation';

/** For tests: a join as the client hands it to the access points. */
export const testJoin = (about: Partial<JoinInfo> = {}): JoinInfo => ({
  clientId: 'client-1a2b3',
  appId: 'app',
  sid: 'A'.repeat(32),
  cname: 'room',
  uid: 5,
  token: 'token',
  turnServer: { mode: 'auto', servers: [] },
  cloudProxyServer: 'disabled',
  ...about,
});
