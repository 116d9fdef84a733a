/*
 * Sets up test hooks that start real services once for a test file, and gives helpers to create
 * and join clients against them. The globals are replaced before the first test and put back after
 * the last. After each test the clients leave first, while the services still run, and then the
 * services are reset.
 */
import { afterAll, afterEach, beforeAll, vi } from 'vitest';
import { WebSocket } from 'ws';
import { startServices, type Services } from '../../../../tests/support/services';
import { logger, LogLevel } from '../../foundation';
import { applyAreas } from '../../signalling/access';
import type { ClientConfig } from '../config';
import { OrvanaRTCClient } from '../orvana-rtc-client';

/** A browser's socket that fails only closes; this one would throw. */
class QuietSocket extends WebSocket {
  constructor(url: string) {
    super(url);
    // In Node an 'error' event without a listener is thrown.
    this.on('error', () => {});
  }
}

const QUICK = { timeout: 10 };

/** Clients without a browser, and so without media, against the real services. */
export function realServices() {
  let services: Services;
  const clients: OrvanaRTCClient[] = [];
  beforeAll(async () => {
    logger.setLogLevel(LogLevel.NONE);
    services = await startServices();
    vi.stubGlobal('LOCAL_SERVICES', services.settings);
    vi.stubGlobal('WebSocket', QuietSocket);
    applyAreas(['GLOBAL']);
  });
  afterEach(async () => {
    // Emptying the list keeps a later test from making these clients leave again.
    await Promise.all(clients.splice(0).map((client) => client.leave()));
    await services.reset();
    vi.restoreAllMocks();
  });
  afterAll(async () => {
    await services.close();
    vi.unstubAllGlobals();
  });

  // Each client is listed for the clean-up. The short retries come before `config`, so a test can
  // override them.
  function create(config: Partial<ClientConfig> = {}): OrvanaRTCClient {
    const retries = { httpRetryConfig: QUICK, websocketRetryConfig: QUICK };
    clients.push(new OrvanaRTCClient({ mode: 'live', codec: 'vp8', role: 'host', ...retries, ...config }));
    return clients.at(-1)!;
  }

  // The token is made for the same channel and uid as the join. A client is created only if none
  // is passed.
  async function join(channel: string, uid: number, client = create()): Promise<OrvanaRTCClient> {
    await client.join(services.settings.appId, channel, await services.token('rtc', { channel, uid }), uid);
    return client;
  }

  /** What the workers were asked. */
  async function asked() {
    type Frame = { clientRequest?: Record<string, unknown>; [field: string]: unknown };
    const frames = (await services.received<Frame>('rtc')).map(({ record }) => record);
    return frames.filter(({ clientRequest }) => clientRequest);
  }

  // A function, because the services don't exist until the first hook has run.
  return { services: () => services, create, join, asked };
}
