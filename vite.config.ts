import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

/** The window first paints once it has its styles, which would otherwise wait behind the far larger script. */
const stylesFirst: Plugin = {
  name: 'styles-first',
  transformIndexHtml: {
    order: 'post',
    handler(html) {
      const [styles = ''] = /\s*<link rel="stylesheet".*?>/.exec(html) ?? [];
      return html.replace(styles, '').replace(/\s*<script/, (script) => styles + script);
    },
  },
};

export default defineConfig({
  root: `${import.meta.dirname}/src/renderer`,
  plugins: [react(), stylesFirst],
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
