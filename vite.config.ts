import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  root: `${import.meta.dirname}/src/renderer`,
  plugins: [react()],
  build: {
    outDir: `${import.meta.dirname}/dist/renderer`,
    emptyOutDir: true,
    target: 'esnext',
    // The window's security policy admits files of its own origin only: no fonts written into the style sheet.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // It is read from the disk, not over a network.
    chunkSizeWarningLimit: 5000,
  },
});
