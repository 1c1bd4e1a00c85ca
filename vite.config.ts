import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { collectNotices, noticesAsMarkdown } from './scripts/third-party-notices.ts';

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

const NOTICES = 'virtual:third-party-notices';
/** The window loads them when somebody looks, and the same text lies beside its files. */
const thirdPartyNotices: Plugin = {
  name: 'third-party-notices',
  resolveId: (id) => (id === NOTICES ? `\0${NOTICES}` : null),
  load: (id) => (id === `\0${NOTICES}` ? `export default ${JSON.stringify(collectNotices())}` : null),
  generateBundle() {
    const source = noticesAsMarkdown(collectNotices());
    this.emitFile({ type: 'asset', fileName: 'THIRD_PARTY_NOTICES.md', source });
  },
};

export default defineConfig({
  root: `${import.meta.dirname}/src/renderer`,
  plugins: [react(), stylesFirst, thirdPartyNotices],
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
