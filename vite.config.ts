import { resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

const page = (name: string) => resolve(import.meta.dirname, 'ui', name);

export default defineConfig({
  root: 'ui',
  base: './',
  plugins: [react()],
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    manifest: true,
    // Whole paths: the development server looks for them from its own root.
    rollupOptions: { input: { index: page('index.html'), splash: page('splash.html') } },
  },
});
