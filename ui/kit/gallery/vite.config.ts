import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  root: 'ui/kit/gallery',
  // The gallery has a cache of its own: the application's development server may run at the same time.
  cacheDir: '../../../node_modules/.vite-kit',
  plugins: [react()],
  server: { host: '127.0.0.1' },
});
