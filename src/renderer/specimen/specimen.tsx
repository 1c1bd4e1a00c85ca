// First, because it says which layer of styles wins.
import '#window/styles/ground.css';

import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { Choice } from '#window/components/pieces/choice.tsx';
import { Columns, Section } from '#window/components/pieces/section.tsx';
import { Tooltips } from '#window/components/pieces/tooltips.tsx';
import { ActionPieces } from './action-pieces.tsx';
import { ChartPieces } from './chart-pieces.tsx';
import { DoubleRule } from './double-rule.tsx';
import { FieldPieces } from './field-pieces.tsx';
import { FloatPieces } from './float-pieces.tsx';
import { Palette } from './palette.tsx';
import { SignPieces } from './sign-pieces.tsx';
import styles from './specimen.module.css';
import { StatePieces } from './state-pieces.tsx';
import { TablePieces } from './table-pieces.tsx';

/**
 * Kept as literals by `as const`, so the type of the state below comes from these values. Another
 * entry here widens that type and shows up in the choice by itself.
 */
const THEMES = [
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
] as const;

/** Every piece of the window on one page, for those who build with them. */
function Specimen() {
  // The function runs for the first render only. A later change of the system's preference leaves
  // the page as it is, and a system that doesn't match light starts dark.
  const [theme, setTheme] = useState<(typeof THEMES)[number]['value']>(() =>
    matchMedia('(prefers-color-scheme: light)').matches ? 'light' : 'dark',
  );
  // Written while rendering, not in an effect, so the attribute stands before the pieces are
  // painted and no frame shows the other theme.
  document.documentElement.dataset.theme = theme;
  return (
    <main className={styles.specimen}>
      <header className={styles.mast}>
        <h1 className="title">Pieces</h1>
        <Choice label="Appearance" options={THEMES} value={theme} onChange={setTheme} />
      </header>
      <DoubleRule />
      <Columns className={styles.four}>
        <ActionPieces />
        <FieldPieces />
        <SignPieces />
        <FloatPieces />
      </Columns>
      <ChartPieces />
      <TablePieces />
      <StatePieces />
      <Section title="Colour and type">
        <Palette />
      </Section>
      <Tooltips />
    </main>
  );
}

// The page has to hold an element with the id `root`: `createRoot` throws on null.
createRoot(document.getElementById('root')!).render(<Specimen />);
