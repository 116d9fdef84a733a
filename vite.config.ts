import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { coursewareWorker } from './tools/courseware-worker.ts';

/** The script for host pages has a fixed name, without an ending; everything else is named by its content. */
const EMBED = 'edu_sdk.bundle';
const EMBED_SOURCE = 'src/embed.ts';

/**
 * The development server builds no files, so it gives out the source in the bundle's place. What starts live reload
 * stands in our own pages; for a host page the source brings it along.
 */
const embedInDevelopment: Plugin = {
  name: 'embed-in-development',
  apply: 'serve',
  transform: (code, id) =>
    id.endsWith(`/${EMBED_SOURCE}`) ? `import '@vitejs/plugin-react/preamble';\n${code}` : null,
  configureServer(server) {
    server.middlewares.use((request, _response, next) => {
      if (request.url === `/${EMBED}`) request.url = `/${EMBED_SOURCE}`;
      next();
    });
  },
};

/** By its date and time the reports of the WebRTC client name the build. */
process.env.VITE_BUILD_TIME ??= new Date().toISOString();

export default defineConfig({
  plugins: [react(), embedInDevelopment, coursewareWorker],
  // Chunks and assets load relative to the script that asks, so that a page of another origin can embed it.
  base: './',
  build: {
    outDir: 'dist/web',
    license: { fileName: 'licenses.md' },
    target: 'es2022',
    sourcemap: true,
    // kB. The largest chunk is the OSS client, which only an upload by that vendor loads.
    chunkSizeWarningLimit: 700,
    rolldownOptions: {
      input: { index: 'index.html', record: 'record.html', [EMBED]: EMBED_SOURCE },
      // The session core names the desktop wrapper among its exports, the kit all widgets of a class. That alone must
      // not bring them into a page.
      treeshake: {
        moduleSideEffects: [{ test: /session-core.media.desktop|ui-kit.index/, sideEffects: false }],
      },
      output: { entryFileNames: ({ name }) => (name === EMBED ? EMBED : 'assets/[name]-[hash].js') },
    },
  },
});
