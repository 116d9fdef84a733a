import { defineConfig } from 'vite';

/** The local services as plain Node modules; packages stay outside and come from node_modules. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    outDir: 'dist/services',
    target: 'node20',
    sourcemap: true,
    rolldownOptions: {
      input: {
        cli: 'local-services/cli.ts',
        converter: 'local-services/files/conversion/child.ts',
        main: 'local-services/main.ts',
        settings: 'local-services/settings.ts',
      },
      // All in one folder: the services look for the converter beside themselves.
      output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
    },
  },
});
