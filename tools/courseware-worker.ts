import path from 'node:path';
import { build, type Plugin, type Rolldown } from 'vite';

const WORKER = 'serviceWorker';
const WORKER_SOURCE = path.resolve(import.meta.dirname, '../src/infra/sw/index.ts');

/** One classic script that shares no chunk with the page, so that a host's worker file can import it. */
async function buildWorker(): Promise<string> {
  const [{ output }] = (await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, target: 'es2022', lib: { entry: WORKER_SOURCE, formats: ['iife'], name: WORKER } },
  })) as [Rolldown.RolldownOutput];
  return output[0].code;
}

/** Puts the courseware worker beside the page. The development server builds it whenever it is asked for. */
export const coursewareWorker: Plugin = {
  name: 'courseware-worker',
  async generateBundle() {
    this.emitFile({ type: 'asset', fileName: WORKER, source: await buildWorker() });
  },
  configureServer(server) {
    server.middlewares.use(`/${WORKER}`, (_request, response, next) => {
      const headers = { 'Content-Type': 'text/javascript', 'Cache-Control': 'no-cache' };
      buildWorker().then((code) => response.writeHead(200, headers).end(code), next);
    });
  },
};
