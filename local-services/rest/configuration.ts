import { ReplyCode, type ClientConfiguration } from '../../src/wire/rest';
import type { Host } from '../host';
import { Refusal, type Router } from '../http';
import { isOwnPage } from '../own-pages';

/** What a page asks before it has a class: a token for a name, and the client's configuration. */
export const configurationRoutes = (host: Host) => (router: Router) => {
  // Anybody gets a token for any name: this stands in for a host page's own login. A page may be a saved file.
  router.on('GET', '/edu/v2/users/:user/token', ({ params, headers: { origin, ...headers } }) => {
    const isOwn = isOwnPage(host.settings, { ...headers, ...(origin !== 'null' && { origin }) });
    if (!host.settings.openTokens || !isOwn)
      throw new Refusal(ReplyCode.notAllowed, 'Tokens are not given out here');
    return { rtmToken: host.tokens.sign('rtm', { user: params.user! }), appId: host.settings.appId };
  });

  const configuration: ClientConfiguration = {
    pennet: {
      appId: 'local/classroom',
      oss: { region: 'local', bucket: 'local', folder: 'local', accessKey: '', secretKey: '', endpoint: '' },
    },
  };
  router.on('GET', '/:region/edu/apps/:app/v2/client/configs', () => configuration);
};
