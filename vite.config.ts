import { randomUUID } from 'node:crypto';
import { resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { hasSideEffects, interfaceParts } from './scripts/interface-parts.ts';

const page = (name: string) => resolve(import.meta.dirname, 'ui', name);

/** The development server puts scripts of its own into the page. */
const nonce = randomUUID();

export default defineConfig(({ command }) => ({
  root: 'ui',
  base: './',
  plugins: [react()],
  // As in releases, where the page server says so.
  ...(command === 'serve' && {
    html: { cspNonce: nonce },
    server: {
      headers: {
        'Content-Security-Policy': `script-src 'self' 'nonce-${nonce}'; object-src 'none'; frame-ancestors 'none'`,
      },
    },
  }),
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    manifest: true,
    license: { fileName: 'licenses.md' },
    // Whole paths: the development server looks for them from its own root.
    rollupOptions: {
      input: { index: page('index.html'), splash: page('splash.html') },
      output: { codeSplitting: { groups: [{ name: interfaceParts(), debugName: 'parts' }] } },
      treeshake: { moduleSideEffects: hasSideEffects },
    },
    // Every browser that opens these pages knows it by itself.
    modulePreload: { polyfill: false },
  },
}));
