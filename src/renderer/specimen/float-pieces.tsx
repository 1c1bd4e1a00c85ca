/*
 * Shows the confirmation dialog, a popover, banners and a panel. Removing a site is only played:
 * the question is asked for real, and the answer changes a line of text. The same function is
 * called from the page and from inside the popover, so a dialog can be opened over a popover and
 * the order in which Escape closes them can be tried out.
 */
import { useRef, useState } from 'react';
import { Banner } from '#window/components/pieces/banner.tsx';
import { Button } from '#window/components/pieces/button.tsx';
import { Disclosure } from '#window/components/pieces/disclosure.tsx';
import { Popover } from '#window/components/pieces/popover.tsx';
import { Panel, Section } from '#window/components/pieces/section.tsx';
import { Term, TermList } from '#window/components/pieces/term-list.tsx';
import { useConfirm } from '#window/components/pieces/use-confirm.tsx';
import styles from './specimen.module.css';

export function FloatPieces() {
  // The dialog element has to be rendered below, or the question would never appear. One dialog
  // serves both buttons that ask.
  const { confirm, dialog } = useConfirm();
  const [removed, setRemoved] = useState('The site is there.');
  const [explaining, setExplaining] = useState(false);
  // The popover is placed by this button, which also toggles it.
  const trigger = useRef<HTMLButtonElement>(null);

  // Doesn't close the popover, so after a question asked from there the focus can go back to the
  // button inside it.
  async function remove() {
    setRemoved('Asking…');
    // Waits until the question is answered. A second call while one is open answers the first with
    // no: after two quick clicks the text reads "The site was kept." while the second question is
    // still on screen, and confirming that one turns it to "The site is gone."
    const confirmed = await confirm({
      title: 'Remove “Saltpan Lane Catering”?',
      body: 'Its 16 months of search data, 4 releases and 2 reports are deleted from this computer.',
      irreversible: 'Export the site first to keep a copy.',
      typed: { phrase: 'saltpanlane.com.au' },
      cancelLabel: 'Keep the site',
      confirmLabel: 'Remove the site',
    });
    // Cancelling, Escape and a press beside the dialog all arrive here as a value that counts as
    // no.
    setRemoved(confirmed ? 'The site is gone.' : 'The site was kept.');
  }

  return (
    <Section title="Dialog and popover">
      <div className={styles.set}>
        <Button onClick={remove}>Remove site…</Button>
        <Button ref={trigger} aria-expanded={explaining} onClick={() => setExplaining(!explaining)}>
          Where from?
        </Button>
      </div>
      <output className="small muted">{removed}</output>
      {dialog}
      {explaining && (
        <Popover anchor={trigger} title="Rosterwren — 28d GSC Clicks" onClose={() => setExplaining(false)}>
          <TermList>
            <Term name="Source">
              <span className="mono">gsc.search_analytics</span>
            </Term>
            <Term name="Observed">6 Dec 2026</Term>
            <Term name="Cost / Cache">US$0.0000 (free)</Term>
          </TermList>
          <Button size="small" onClick={remove}>
            Remove its site…
          </Button>
        </Popover>
      )}

      <h3 className="head">Banners</h3>
      <Banner
        tone="pass"
        actions={
          <Button look="quiet" size="small">
            Undo
          </Button>
        }
      >
        Dismissed “Two pages changed”.
      </Banner>
      <Banner tone="warn" actions={<Button size="small">Retry</Button>}>
        Service off since 7:40 am.
      </Banner>
      <Banner tone="fail" actions={<Button size="small">Try again</Button>}>
        Could not load the release log.
      </Banner>
      <Banner tone="data">Two pages changed since Monday.</Banner>

      <h3 className="head">Panel</h3>
      <Panel>
        <p className="strong">Webhook signing secret</p>
        <p className="small muted">Shown this one time.</p>
      </Panel>
      <Disclosure summary="How the estimate works">
        <p className="muted">Clicks at the target position, less the clicks of today.</p>
      </Disclosure>
    </Section>
  );
}
