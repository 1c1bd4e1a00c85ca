/**
 * Dresses whatever a client or a prospect is given, as a file and in the window alike: everything hangs on .paper and
 * keeps its own colours in both themes. Its comments can be read in the files.
 */
export const paperStyles = `
.paper {
  --paper: #ffffff;
  --p-ink: #0e1116;
  --p-muted: #4d5561;
  --p-rule: #8b929c;
  --p-line: #dcdfe4;
  --p-bar: #c3c8cf;
  --p-accent: var(--accent-of-brand, var(--p-ink));   /* the agency's colour, for the rule under the head */
  --p-strong: var(--strong-of-brand, var(--p-accent)); /* the same for bars, or ink where the colour is too pale on paper */

  box-sizing: border-box;
  width: 100%; max-width: 794px; margin: 0 auto; padding: 56px 53px 44px;
  background: var(--paper); color: var(--p-ink); color-scheme: light;
  font: 400 14px/21px "Inter Report", "Inter Variable", Inter, system-ui, -apple-system, "Segoe UI", Roboto, "Liberation Sans", sans-serif;
  font-optical-sizing: auto; font-feature-settings: "calt", "ss03";
  font-variant-numeric: lining-nums;
  overflow-wrap: anywhere;
  container: paper / inline-size;
}
:where(.paper) *, :where(.paper) *::before, :where(.paper) *::after { box-sizing: border-box; }
:where(.paper) :where(h1, h2, h3, h4, p, ul, ol, dl, dd, figure, table) { margin: 0; padding: 0; font: inherit; }
:where(.paper) :where(ul, ol) { list-style: none; }
:where(.paper) :where(table) { border-collapse: collapse; width: 100%; }
:where(.paper) :where(th, td) { font-weight: 400; text-align: left; padding: 0; }
:where(.paper) :where(b, strong) { font-weight: 600; }
/* Names and notes that are written from right to left read so, and stay in their place. */
.paper :is(.client, .brand-mark b, .note p, .dated dd, footer, .contact b, .result b, .pitch th) { unicode-bidi: plaintext; text-align: left; }

/* Head */
.paper-head { border-bottom: 2px solid var(--p-accent); padding-bottom: 20px; }
.brand-mark { display: flex; align-items: center; gap: 12px; margin-bottom: 40px; font-size: 15px; line-height: 20px; }
.brand-mark img { display: block; max-width: 160px; max-height: 40px; }
.paper .caption { margin-bottom: 40px; font-size: 12px; line-height: 16px; font-weight: 500; letter-spacing: 0.06em; text-transform: uppercase; color: var(--p-muted); }
.paper .client { font-size: 28px; line-height: 34px; font-weight: 600; letter-spacing: -0.02em; text-wrap: balance; }
.paper .about { margin-top: 4px; color: var(--p-muted); }

/* Every section keeps its name in the left column and its matter in the right. */
.paper section { display: grid; grid-template-columns: minmax(0, 35fr) minmax(0, 59fr); column-gap: 6%; padding: 20px 0 24px; border-top: 1px solid var(--p-line); }
.paper-head + section { border-top: 0; padding-top: 24px; }
.paper section > * { grid-column: 2; }
.paper section > .heading { grid-column: 1; grid-row: 1 / span 9; font-size: 15px; line-height: 21px; font-weight: 600; letter-spacing: -0.006em; }
.paper .heading span { display: block; font-size: 12px; line-height: 16px; font-weight: 400; letter-spacing: 0; color: var(--p-muted); }
.paper .source { margin-top: 12px; font-size: 12px; line-height: 16px; color: var(--p-muted); text-wrap: pretty; }
.paper .faint, .paper .part { color: var(--p-muted); }
.paper .not-known { font-style: italic; color: var(--p-muted); }
.paper .sign { width: 20px; height: 20px; fill: none; stroke: currentColor; stroke-width: 2; stroke-linecap: round; stroke-linejoin: round; }

/* Enquiries: the one figure, and beside it what became of it. Each month's line
   is as long as its count; a dashed line is a count that is not whole. */
.paper .enquiries { row-gap: 0; }
.paper .enquiries > .heading { grid-row: 1; margin-bottom: 8px; }
.enquiries .answer { grid-column: 1 / -1; display: grid; grid-template-columns: subgrid; }
.enquiries tr { position: relative; display: flex; align-items: baseline; justify-content: space-between; gap: 8px; padding: 8px 0 10px; }
.enquiries th { white-space: nowrap; }
.enquiries .part { display: flex; justify-content: end; font-size: 12px; line-height: 16px; white-space: nowrap; }
.enquiries td { flex: 1; min-width: 0; text-align: right; font-variant-numeric: tabular-nums lining-nums; }
.enquiries .length { position: absolute; left: 0; bottom: 0; height: 4px; width: calc(2px + (100% - 2px) * var(--of, 1)); background: var(--p-bar); }
.enquiries .now { display: block; padding: 0 0 16px; font-weight: 600; }
.enquiries .now th { display: block; font-weight: 600; }
.enquiries .now td { display: block; text-align: left; }
.enquiries .now .tally { font-size: min(80px, 34cqi / (0.6 * var(--signs, 2))); line-height: 80px; font-weight: 500; letter-spacing: -0.045em; margin-left: -4px; font-variant-numeric: lining-nums; }
.enquiries .now .length { height: 6px; background: var(--p-strong); }
.enquiries .now .part { justify-content: start; font-weight: 400; white-space: normal; }
.enquiries .now .not-known { display: block; padding: 14px 0 12px; font-size: 28px; line-height: 34px; font-weight: 400; letter-spacing: -0.02em; }
.enquiries :is(.none, .partly) .length { height: 0; background: none; border-top: 2px dashed var(--p-rule); }
.said { display: grid; align-content: start; gap: 8px; padding-top: 22px; text-wrap: pretty; }
.said .compared, .said .jobs { font-size: clamp(16px, 2.62cqi, 18px); line-height: 26px; letter-spacing: -0.01em; }
.said .total { font-size: 28px; line-height: 38px; letter-spacing: -0.025em; white-space: nowrap; border-bottom: 3px double var(--p-ink); }
.said .total.unsettled { border-bottom: 1px dashed var(--p-rule); }
.said .several .total { font-size: 20px; line-height: 30px; letter-spacing: -0.015em; }
.said :is(.aside, .apart) { font-size: 14px; letter-spacing: 0; color: var(--p-muted); }
.said .apart { display: block; margin-top: 4px; line-height: 20px; }
.said .faint { font-size: 15px; line-height: 23px; }
.enquiries > .source { grid-column: 1 / -1; margin-top: 20px; }

/* The owner's note */
.note p { font-size: 15px; line-height: 23px; text-wrap: pretty; white-space: pre-line; }
.note p + p { margin-top: 8px; }

/* What was done: a sign, the change, the verdict, and the proof behind it */
.done li { display: grid; grid-template-columns: 20px minmax(0, 1fr); column-gap: 10px; }
.done li + li { margin-top: 16px; }
.done li > .sign { margin-top: 1px; }
.done li > :nth-child(n + 3) { grid-column: 2; }
.proof { display: grid; gap: 4px; margin-top: 8px; font-size: 12px; line-height: 16px; color: var(--p-muted); }
.proof div { display: grid; grid-template-columns: 96px minmax(0, 1fr); }
.proof dd { display: flex; align-items: center; gap: 8px; white-space: nowrap; font-variant-numeric: tabular-nums; }
.proof .length { height: 8px; width: calc(2px + (100% - 58px) * var(--of)); background: var(--p-bar); }
.proof .later { color: var(--p-ink); font-weight: 500; }
.proof .later .length { background: var(--p-strong); }
.dated div { display: grid; grid-template-columns: 104px minmax(0, 1fr); }
.dated div + div { margin-top: 4px; }

/* Google search */
.visits tr { display: flex; justify-content: space-between; gap: 16px; padding: 0 0 6px; }
.visits tr + tr { padding: 6px 0; border-top: 1px solid var(--p-line); }
.visits td { text-align: right; white-space: nowrap; font-variant-numeric: tabular-nums; }
.visits tr:first-child td { font-weight: 600; }
.visits :is(.part, .not-known) { font-weight: 400; }
.visits .faint { margin-top: 6px; }

.paper footer { padding-top: 12px; border-top: 1px solid var(--p-line); white-space: pre-line; font-size: 12px; line-height: 16px; color: var(--p-muted); }

/* A paper that opens with one finding */
.paper .opening > .heading { grid-row: 1; margin-bottom: 8px; }
.opening > .answer { grid-column: 1 / -1; display: grid; grid-template-columns: subgrid; align-items: start; }
.pitch .huge { font-size: 80px; line-height: 72px; font-weight: 500; letter-spacing: -0.045em; margin-left: -4px; white-space: nowrap; }
.pitch .big { font-size: 40px; line-height: 44px; font-weight: 500; letter-spacing: -0.035em; margin-left: -2px; white-space: nowrap; }
.pitch :is(.huge, .big) span { font-size: 28px; line-height: 1; letter-spacing: -0.02em; }
.pitch .big span { font-size: 18px; letter-spacing: -0.01em; }
.paper .halves > * { grid-column: auto; }
.halves .heading { margin-bottom: 8px; font-size: 15px; line-height: 21px; font-weight: 600; letter-spacing: -0.006em; }
.pitch .meaning { margin-top: 8px; font-size: 18px; line-height: 26px; letter-spacing: -0.01em; text-wrap: pretty; }
.pitch .how { margin-top: 16px; font-size: 12px; line-height: 16px; color: var(--p-muted); text-wrap: pretty; }
.pitch .finding { font-size: 18px; line-height: 26px; letter-spacing: -0.01em; text-wrap: pretty; }
.pitch .beside { padding-top: 14px; }
.pins { display: block; width: 100%; max-width: 300px; margin: -29px 0 0 auto; }
.pins text { font-size: 14px; font-weight: 500; text-anchor: middle; fill: var(--p-ink); font-variant-numeric: tabular-nums; }
.pins .edge { font-size: 12px; font-weight: 400; fill: var(--p-muted); }
.pins .seen circle { fill: #ffffff; stroke: var(--p-bar); stroke-width: 1.5; }
.pins .off circle { fill: var(--p-rule); }
.pins .top circle { fill: var(--p-strong); }
.pins .top text { fill: #ffffff; font-weight: 600; }
.pace { position: relative; height: 28px; margin-top: 12px; border-top: 6px solid var(--p-line); font-size: 12px; line-height: 16px; color: var(--p-muted); }
.pace .run { position: absolute; left: 0; top: -6px; height: 6px; width: calc(100% * var(--of)); background: var(--p-strong); }
.pace .at { position: absolute; left: var(--at); top: -10px; padding: 14px 0 0 6px; border-left: 1px solid var(--p-ink); white-space: nowrap; }
.result { display: grid; margin-bottom: 10px; padding: 8px 14px 9px; border: 1px solid var(--p-line); border-radius: 4px; }
.pitch p + .result { margin-top: 12px; }
.result span { font-size: 12px; line-height: 16px; color: var(--p-muted); }
.result b { font-size: 18px; line-height: 26px; font-weight: 500; }
.pitch tr { display: flex; justify-content: space-between; gap: 16px; }
.pitch tr + tr { margin-top: 5px; padding-top: 5px; border-top: 1px solid var(--p-line); }
.pitch td { text-align: right; white-space: nowrap; }
.pitch section p + p { margin-top: 8px; }
.first-steps ol { counter-reset: step; display: grid; gap: 4px; }
.first-steps li { counter-increment: step; display: grid; grid-template-columns: 20px minmax(0, 1fr); column-gap: 10px; }
.first-steps li::before { content: counter(step); font-weight: 600; }
.pitch footer { display: grid; gap: 8px; border-top: 2px solid var(--p-accent); padding-top: 16px; }
.pitch .contact { font-size: 15px; line-height: 21px; color: var(--p-ink); }
.pitch .contact b { display: block; }

/* A phone, or a narrow column: one column, nothing smaller than it was */
@container paper (max-width: 540px) {
  .paper section { grid-template-columns: minmax(0, 1fr); }
  .paper section > *, .paper section > .heading, .paper .enquiries > * { grid-column: 1; grid-row: auto; }
  .paper section > .heading { margin-bottom: 8px; }
  .enquiries .answer, .opening > .answer { grid-template-columns: minmax(0, 1fr); }
  .said .compared, .said .jobs { font-size: 18px; }
  .enquiries .now .tally { font-size: min(80px, 96cqi / (0.6 * var(--signs, 2))); }
  .pins { margin: 20px auto 0; }
  .halves { row-gap: 24px; }
  .pitch .beside { padding-top: 8px; }
}

/* The exported page on its own */
.paper-page { margin: 0; background: #eceef1; }
.paper-page .paper { margin: 32px auto; box-shadow: 0 1px 3px rgb(14 17 22 / 0.16); }
@media (max-width: 840px) {
  .paper-page { background: #ffffff; }
  .paper-page .paper { margin: 0 auto; padding: 24px 20px 32px; box-shadow: none; }
  .paper-page :is(.brand-mark, .caption) { margin-bottom: 24px; }
}
@page { size: A4; margin: 16mm 14mm 18mm; }
@media print {
  .paper-page { background: none; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
  .paper-page .paper { max-width: none; margin: 0; padding: 0; box-shadow: none; }
  .paper :is(.enquiries, .visits, .done li, .paper-head) { break-inside: avoid; }
  .paper footer { break-before: avoid; }
  /* A margin ends with the page, where padding would take the whole section to the next one. */
  .paper section { margin-bottom: 14px; padding: 12px 0 0; }
  .pitch section { margin-bottom: 10px; padding-top: 8px; }
  .paper-head { padding-bottom: 16px; }
  .enquiries > .source { margin-top: 14px; }
  .pins { max-width: 272px; }
  .paper :is(.brand-mark, .caption) { margin-bottom: 24px; }
}
`;
