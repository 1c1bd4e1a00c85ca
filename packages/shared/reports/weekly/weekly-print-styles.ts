/** Dresses the weekly file and its preview alike. It stands inside the file, which fetches nothing. */
export const weeklyPrintStyles = `
.weekly-file { margin: 0; padding: 32px 16px; background: #e9eef4; color-scheme: light; }
.weekly-sheet {
  box-sizing: border-box; max-width: 940px; margin: 0 auto; padding: 40px 44px 32px;
  background: #fff; border: 1px solid #d5dce5; color: #121a24;
  font: 400 13px/20px system-ui, -apple-system, "Segoe UI", Roboto, "Helvetica Neue", Arial, "Liberation Sans", sans-serif;
  font-variant-numeric: tabular-nums; overflow-wrap: anywhere;
  container: weekly / inline-size;
}
.weekly-sheet * { box-sizing: border-box; }
.weekly-sheet :where(h2, h3, p, ol, ul, figure) { margin: 0; padding: 0; font: inherit; list-style: none; }
.weekly-sheet strong { font-weight: 600; }
.weekly-sheet :where(h3) { font-weight: 600; }

.weekly-brand { display: flex; align-items: center; gap: 12px; margin-bottom: 28px; padding-left: 14px; border-left: 3px solid; font-size: 15px; }
.weekly-brand strong, .weekly-brand-footer { unicode-bidi: plaintext; text-align: left; }
.weekly-brand img { display: block; max-width: min(130px, 34%); max-height: 46px; object-fit: contain; }
.weekly-sheet header { display: flex; flex-wrap: wrap; justify-content: space-between; gap: 0 24px; padding-bottom: 10px; border-bottom: 1px solid #121a24; }
.weekly-sheet header h2 { font-weight: 600; }
.weekly-sheet header strong { font-weight: 400; color: #4a5666; }

/* Lead: what happened, in one line, beside the seven days that show it */
.weekly-lead { display: grid; grid-template-columns: minmax(0, 1fr) minmax(388px, 1.15fr); gap: 40px; padding-top: 24px; }
.weekly-lead > div > p { color: #4a5666; }
.weekly-lead h3 { margin: 6px 0 10px; font-size: 30px; line-height: 36px; letter-spacing: -0.02em; text-wrap: balance; }
.weekly-lead h3 + p { font-size: 15px; line-height: 23px; text-wrap: pretty; }
.weekly-lead > div > .weekly-warning { margin-top: 10px; padding-left: 10px; border-left: 2px solid; color: #884300; }

.weekly-chart { color: #1658b3; }
.weekly-chart figcaption { display: flex; justify-content: space-between; gap: 12px; color: #121a24; }
.weekly-chart figcaption span { color: #4a5666; }
.weekly-columns { display: grid; grid-template-columns: repeat(7, minmax(0, 1fr)); margin-top: 12px; text-align: center; }
.weekly-columns > div { display: grid; justify-items: center; align-content: start; }
.weekly-columns svg { display: block; width: 100%; max-width: 48px; fill: currentColor; }
.weekly-columns svg > :first-child { color: #758295; fill: #758295; }
.weekly-columns > div > span { margin-top: 4px; color: #121a24; }
.weekly-columns small { font-size: 12px; line-height: 16px; color: #4a5666; }
.weekly-columns small strong { color: #1658b3; }

.weekly-period { margin-top: 24px; color: #4a5666; }

/* Figures */
.weekly-figures { display: grid; grid-template-columns: repeat(3, minmax(0, 1fr)); margin-top: 8px; border: solid #121a24; border-width: 1px 0; }
.weekly-figures section { padding: 14px 20px 16px; border-left: 1px solid #dbe1e9; }
.weekly-figures section:first-child { padding-left: 0; border-left: 0; }
.weekly-figures p:first-of-type { display: flex; flex-wrap: wrap; align-items: baseline; gap: 0 10px; margin: 4px 0 2px; }
/* Smaller on a narrow sheet, so that a figure in the millions stays on one line */
.weekly-figures p strong { font-size: min(32px, 4.5cqi); line-height: 40px; letter-spacing: -0.02em; }
.weekly-figures p span { font-size: 15px; font-weight: 600; color: #4a5666; }
.weekly-figures [data-direction="up"] { color: #067349; }
.weekly-figures [data-direction="down"] { color: #ac2f25; }
.weekly-figures [data-direction="none"] { font-size: 13px; font-weight: 400; }
.weekly-figures p:last-child { font-size: 12px; line-height: 16px; color: #4a5666; }

/* Breakdown */
.weekly-breakdown { display: grid; grid-template-columns: repeat(2, minmax(0, 1fr)); gap: 28px 40px; margin-top: 24px; }
.weekly-breakdown section > p { color: #4a5666; font-size: 12px; line-height: 18px; }
.weekly-breakdown ol, .weekly-breakdown ul { margin: 8px 0; }
.weekly-breakdown li { padding: 8px 0 0; }
.weekly-breakdown ol p { display: flex; flex-wrap: wrap; justify-content: space-between; gap: 0 12px; }
.weekly-breakdown ol bdi { font-weight: 600; }
.weekly-breakdown ol svg { display: block; width: 100%; height: 4px; margin-top: 4px; fill: #1658b3; background: #e4e9f0; }
.weekly-breakdown ul li { display: flow-root; padding: 7px 0; border-top: 1px solid #dbe1e9; }
.weekly-breakdown ul li:last-child { border-bottom: 1px solid #dbe1e9; }
.weekly-breakdown ul li span { float: right; margin-left: 12px; }
.weekly-breakdown .weekly-empty { margin-top: 8px; font-size: 13px; }

.weekly-next { margin-top: 28px; padding: 14px 18px 15px; background: #edf3fb; border-left: 3px solid #1658b3; }
.weekly-next p { font-size: 15px; line-height: 23px; }

.weekly-sheet footer { margin-top: 24px; font-size: 12px; line-height: 18px; color: #4a5666; }
.weekly-brand-footer { white-space: pre-line; margin-top: 12px; padding-top: 10px; border-top: 1px solid #dbe1e9; }

@container weekly (max-width: 709.98px) {
  .weekly-lead, .weekly-breakdown { grid-template-columns: minmax(0, 1fr); }
  .weekly-lead { gap: 24px; }
}
@container weekly (max-width: 519.98px) {
  .weekly-figures { grid-template-columns: minmax(0, 1fr); }
  .weekly-figures section { display: grid; grid-template-columns: minmax(0, 1fr) auto; align-items: baseline; padding: 8px 0 10px; border-left: 0; }
  .weekly-figures section + section { border-top: 1px solid #dbe1e9; }
  .weekly-figures p:first-of-type { margin: 0; }
  .weekly-figures p strong { font-size: 22px; line-height: 28px; }
  .weekly-figures p:last-child { grid-column: 1 / -1; }
  .weekly-columns small { display: grid; }
  .weekly-columns small > span { display: none; }
}
@media screen and (max-width: 640px) {
  .weekly-file { padding: 0; background: #fff; }
  .weekly-file .weekly-sheet { padding: 20px 18px 28px; border: 0; }
}
@page { size: A4; margin: 12mm; }
@media print {
  .weekly-file { padding: 0; background: #fff; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
  .weekly-file .weekly-sheet { max-width: none; padding: 0; border: 0; }
  .weekly-sheet .weekly-lead { grid-template-columns: minmax(0, 1fr) minmax(0, 1.2fr); gap: 28px; }
  .weekly-sheet .weekly-breakdown { grid-template-columns: repeat(2, minmax(0, 1fr)); gap: 28px; }
  .weekly-figures section { padding-left: 16px; padding-right: 8px; }
  .weekly-figures, .weekly-next, .weekly-lead, .weekly-breakdown section, .weekly-sheet footer { break-inside: avoid; }
}
`;
