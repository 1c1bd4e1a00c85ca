/*
 * Shows the buttons, the choice, the tabs and the pager in their various looks, with made-up
 * content. The choice, the tabs and the pager are controlled: each gets its value from state here
 * and hands a new one to the setter, while most buttons do nothing when pressed. The browser tests
 * of this folder find these pieces by their visible names and texts, so a change of wording here
 * can break them.
 */
import { Eraser, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { shortcutLabel } from '#window/components/format/shortcut-label.ts';
import { Button, IconButton, LinkButton } from '#window/components/pieces/button.tsx';
import { Choice } from '#window/components/pieces/choice.tsx';
import { KeyCap } from '#window/components/pieces/key-cap.tsx';
import { Pager } from '#window/components/pieces/pager.tsx';
import { Section } from '#window/components/pieces/section.tsx';
import { TabPanel, Tabs } from '#window/components/pieces/tabs.tsx';
import styles from './specimen.module.css';

/**
 * The values count days, with 16 months taken as 16 × 30 = 480. The period in state is one of
 * these numbers.
 */
const PERIODS = [
  { value: 28, label: '28d', name: '28 days' },
  { value: 90, label: '90d', name: '90 days' },
  { value: 480, label: '16m', name: '16 months' },
];

/**
 * The const assertion keeps the ids as literals, from which the type of the selected tab is
 * derived. The count of 1021 is large enough to show the thousands separator: the tab is announced
 * as "Dismissed 1,021".
 */
const TABS = [
  { id: 'open', label: 'Open', count: 12 },
  { id: 'snoozed', label: 'Snoozed', count: 3 },
  { id: 'dismissed', label: 'Dismissed', count: 1021 },
] as const;

/**
 * Two buttons are named Dismiss, and a test tells them apart by the disabled one. That one gets a
 * sentence instead of true for disabled, which appears as its tip.
 */
export function ActionPieces() {
  const [period, setPeriod] = useState(90);
  const [tab, setTab] = useState<(typeof TABS)[number]['id']>('open');
  // The index of the first entry on the page, not a page number. With 14 entries at 3 a page, the
  // fifth page starts at 12 and holds 2.
  const [start, setStart] = useState(0);
  return (
    <Section title="Buttons">
      <div className={styles.set}>
        <Button look="primary">Add Site</Button>
        <Button>Log Release</Button>
        <Button look="quiet">Dismiss</Button>
      </div>
      <div className={styles.set}>
        <Button look="danger">Remove the site</Button>
        <Button disabled>Clearing…</Button>
        <IconButton icon={RefreshCw} label="Refresh" />
      </div>
      <div className={styles.set}>
        <Button size="small" icon={Eraser}>
          Clear
        </Button>
        <Button look="primary" size="small" arrow>
          Check Site
        </Button>
        <LinkButton arrow>Review Verdict</LinkButton>
      </div>
      <div className={styles.set}>
        <Button size="small" disabled="Data has stopped, so this can be snoozed but not dismissed.">
          Dismiss
        </Button>
      </div>

      <h3 className="head">Choice, tabs and pages</h3>
      <Choice label="Period" options={PERIODS} value={period} onChange={setPeriod} />
      <Tabs label="Inbox view" tabs={TABS} selected={tab} onSelect={setTab} panel="specimen-tabs" />
      <TabPanel id="specimen-tabs" tab={tab} className="small muted">
        The {tab} entries
      </TabPanel>
      <Pager start={start} size={3} count={14} things="site checks" onStart={setStart} />
      <div className={styles.set}>
        <KeyCap>J</KeyCap>
        <KeyCap>Enter</KeyCap>
        <KeyCap>{shortcutLabel('K')}</KeyCap>
        <span className="small muted">Keyboard hint</span>
      </div>
    </Section>
  );
}
