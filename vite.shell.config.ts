import { defineConfig } from 'vite';

const outDir = 'dist/shell';

/** The desktop shell: three programs that run in three places, side by side in one folder. */
export default defineConfig({
  publicDir: false,
  builder: {},
  environments: {
    // The bridge script is handed to the window as one text.
    client: {
      define: { 'import.meta.env.VITE_BUILD_TIME': JSON.stringify(new Date().toISOString()) },
      build: {
        outDir,
        target: 'es2022',
        lib: {
          entry: 'shell/bridge/index.ts',
          formats: ['iife'],
          name: 'bridge',
          fileName: () => 'bridge.js',
        },
      },
    },
    ssr: {
      build: {
        outDir,
        emptyOutDir: false,
        target: 'node20',
        rolldownOptions: {
          input: { launch: 'shell/launch.ts', electron: 'shell/electron/main.ts' },
          external: ['electron'],
          output: { entryFileNames: '[name].js', chunkFileNames: 'main-process.js' },
        },
      },
    },
    // A sandboxed preload script can't be a module.
    preload: {
      consumer: 'server',
      build: {
        outDir,
        emptyOutDir: false,
        rolldownOptions: {
          input: 'shell/electron/preload.ts',
          external: ['electron'],
          output: { format: 'cjs', entryFileNames: 'preload.cjs' },
        },
      },
    },
  },
});
