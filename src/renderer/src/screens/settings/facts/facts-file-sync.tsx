import type { ReactNode } from 'react';
import type { BridgeRequest, BridgeResult } from '#bridge/bridge-types.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { useConfirm } from '../../../components/pieces/use-confirm.tsx';
import { factValueText } from './fact-text.ts';
import styles from './facts.module.css';

type Direction = BridgeRequest<'facts.syncFile'>['direction'];
type Preview = BridgeResult<'facts.syncFile'>;

const PULL = (
  <p>
    <b className="strong">Pull:</b> facts in the file are saved as this site’s verified facts. A fact that
    came from the file before takes the file’s value; facts you confirmed, or that came from the ABN or a
    licence register, are kept.
  </p>
);
const PUSH = (
  <p>
    <b className="strong">Push:</b> every verified fact saved for this site is written into the file in the
    site’s code folder, replacing the file’s value for those keys. Other entries in the file are kept.
  </p>
);

interface Way {
  direction: Direction;
  label: string;
  title: string;
  body: ReactNode;
  confirmLabel: string;
}

const WAYS: readonly Way[] = [
  {
    direction: 'pull',
    label: 'Pull File',
    title: 'Pull facts from site-facts.json?',
    body: PULL,
    confirmLabel: 'Pull from file',
  },
  {
    direction: 'push',
    label: 'Push File',
    title: 'Push facts to site-facts.json?',
    body: PUSH,
    confirmLabel: 'Push to file',
  },
  {
    direction: 'both',
    label: 'Sync Both',
    title: 'Sync facts both ways with site-facts.json?',
    body: (
      <>
        {PULL}
        {PUSH}
      </>
    ),
    confirmLabel: 'Sync both ways',
  },
];

/** Exchanges the facts with the file in the site's code folder, where developers keep theirs. */
export function FactsFileSync({ siteUid }: { siteUid: string }) {
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const act = useAct('site-facts.json sync failed (check repo_path).');

  async function sync({ direction, title, body, confirmLabel }: Way) {
    let seen: Preview | undefined;
    if (direction !== 'push') {
      await act.run(async () => {
        seen = await invoke('facts.syncFile', { siteUid, direction, dryRun: true });
      });
      if (!seen) return;
    }
    const whole = (
      <>
        {seen && <PulledFacts changes={seen.changes} direction={direction} />}
        {body}
      </>
    );
    if (!(await confirm({ title, body: whole, confirmLabel, tone: 'caution' }))) return;
    await act.run(async () => {
      const revision = seen?.revision;
      const done = await invoke('facts.syncFile', { siteUid, direction, ...(revision && { revision }) });
      notices.tell(
        `Synced site-facts.json (${done.filePath}): pulled ${done.pulledCount}, pushed ${done.pushedCount}.`,
      );
    });
  }
  return (
    <div role="group" aria-label="Facts-as-Code" className={styles.file}>
      <span>
        Facts-as-Code (<span className="mono">site-facts.json</span>)
      </span>
      {WAYS.map((way) => (
        <Button
          key={way.direction}
          size="small"
          disabled={act.isBusy && 'The file is being synced.'}
          onClick={() => sync(way)}
        >
          {way.label}
        </Button>
      ))}
      {dialog}
    </div>
  );
}

/** Whoever works on the code can write the file, and what is pulled backs the claims of the next Work Orders. */
function PulledFacts({ changes = [], direction }: Pick<Preview, 'changes'> & { direction: Direction }) {
  if (changes.length === 0) return <p>The file has no new or changed fact.</p>;
  const kept = `Not taken. ${direction === 'both' ? 'The file goes back to' : 'It stays'}`;
  return (
    <dl className={styles.changes} aria-label="New and changed facts" tabIndex={0}>
      {changes.map(({ factKey, before, after, isKept }) => (
        <div key={factKey}>
          <dt className="strong">{factKey}</dt>
          <dd>
            {factValueText(after)}{' '}
            <span className="muted">
              {before === null ? 'New' : `${isKept ? kept : 'Before'}: ${factValueText(before)}`}
            </span>
          </dd>
        </div>
      ))}
    </dl>
  );
}
