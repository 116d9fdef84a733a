import path from 'node:path';
import { build, type Plugin, type Rolldown } from 'vite';

const WORKER = 'serviceWorker';
const LICENSES = 'licenses.md';
const WORKER_SOURCE = path.resolve(import.meta.dirname, '../src/infra/sw/index.ts');

/** One classic script that shares no chunk with the page, so that a host's worker file can import it. */
async function buildWorker(): Promise<{ code: string; licenses: string }> {
  const [{ output }] = (await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      target: 'es2022',
      license: { fileName: LICENSES },
      lib: { entry: WORKER_SOURCE, formats: ['iife'], name: WORKER },
    },
  })) as [Rolldown.RolldownOutput];
  const notices = output.find(({ fileName }) => fileName === LICENSES) as Rolldown.OutputAsset;
  return { code: output[0].code, licenses: String(notices.source) };
}

/** A heading for each library, and its notice below. */
const noticesIn = (licenses: string): string[] => licenses.split(/^(?=## )/m);

/** Adds the libraries that only the worker has. */
function addNotices(page: Rolldown.OutputAsset, licenses: string): void {
  const known = noticesIn(String(page.source));
  const more = noticesIn(licenses).filter((notice) => notice.startsWith('## ') && !known.includes(notice));
  page.source = [...known, ...more].map((notice) => notice.trimEnd()).join('\n\n') + '\n';
}

/** Puts the courseware worker beside the page. The development server builds it whenever it is asked for. */
export const coursewareWorker: Plugin = {
  name: 'courseware-worker',
  generateBundle: {
    // The page's own notices are there by then.
    order: 'post',
    async handler(_options, bundle) {
      const { code, licenses } = await buildWorker();
      this.emitFile({ type: 'asset', fileName: WORKER, source: code });
      // Only a page that is given away has them.
      const notices = bundle[LICENSES] as Rolldown.OutputAsset | undefined;
      if (notices) addNotices(notices, licenses);
    },
  },
  configureServer(server) {
    server.middlewares.use(`/${WORKER}`, (_request, response, next) => {
      const headers = { 'Content-Type': 'text/javascript', 'Cache-Control': 'no-cache' };
      buildWorker().then(({ code }) => response.writeHead(200, headers).end(code), next);
    });
  },
};
