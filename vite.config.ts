import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  plugins: [react()],
  // Chunks and assets load relative to the script that asks, so that a page of another origin can embed it.
  base: './',
  build: { outDir: 'dist/web', target: 'es2022', sourcemap: true },
});
