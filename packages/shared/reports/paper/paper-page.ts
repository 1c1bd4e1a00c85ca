import { html, type Markup } from '../markup.ts';
import { CLIENT_REPORT_CSP } from '../private-report.ts';
import { paperStyles } from './paper-styles.ts';

/**
 * The whole file around a paper. It needs nothing from anywhere else, runs nothing, and asks to be kept out of searches.
 * `fonts` are the style rules that bring them.
 */
export function paperPage(title: string, paper: Markup, fonts: string): string {
  return `<!doctype html>
<html lang="en-AU">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${CLIENT_REPORT_CSP}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="robots" content="noindex, nofollow, noarchive">
<title>${html`${title}`.__html}</title>
<style>${paperStyles}${fonts}</style>
</head>
<body class="paper-page">
${paper.__html}
</body>
</html>
`;
}
