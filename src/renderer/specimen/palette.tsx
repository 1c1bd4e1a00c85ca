/*
 * Shows the text sizes and a swatch for each colour of the palette. Each name is used both as the
 * CSS custom property that fills the swatch and as its caption.
 */
import { Figure } from '#window/components/pieces/figure.tsx';
import styles from './specimen.module.css';

/**
 * Written without the leading dashes. A name that no stylesheet defines leaves its swatch
 * transparent, with no error. The names are also the list keys, so none may appear twice.
 */
const COLOURS = [
  ...['ground', 'sheet', 'raised', 'float', 'line', 'line-strong', 'rule', 'ink', 'ink-2', 'ink-3'],
  ...['accent', 'accent-fill', 'pass', 'warn', 'fail', 'data'],
  ...['series-clicks', 'series-sessions', 'series-impressions', 'series-comparison'],
];

export function Palette() {
  return (
    <>
      <div className={styles.type}>
        <p>
          <Figure complete>28</Figure> the one or two figures that matter
        </p>
        <p className="title">20 screen title</p>
        <p className="head">15 section head, urgent headline</p>
        <p>13 body, table, control</p>
        <p className="small muted">12 what explains it</p>
      </div>
      <ul className={styles.swatches}>
        {COLOURS.map((colour) => (
          <li key={colour}>
            <span style={{ background: `var(--${colour})` }} />
            <code>--{colour}</code>
          </li>
        ))}
      </ul>
    </>
  );
}
