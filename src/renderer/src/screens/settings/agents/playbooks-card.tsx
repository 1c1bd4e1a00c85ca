import { BookMarked } from 'lucide-react';
import { useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { type CallAnswer, useCall } from '../../../bridge/use-call.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { CodeSheet } from '../../../components/pieces/code-sheet.tsx';
import { NullValue } from '../../../components/pieces/null-value.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { TextAreaField } from '../../../components/pieces/text-area-field.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import styles from './playbooks-card.module.css';

interface PlaybooksCardProps {
  list: CallAnswer<BridgeResult<'playbooks.list'>>;
}

/** What agents follow in a Work Order, and what the owner adds to it. */
export function PlaybooksCard({ list }: PlaybooksCardProps) {
  const [slug, setSlug] = useState('common');
  const playbooks = list.data?.playbooks;
  return (
    <Section
      level={3}
      icon={BookMarked}
      title={
        <>
          Versioned Work Order Playbooks (<span className="mono">app/playbooks/*.md</span>)
        </>
      }
      actions={
        <span className="small muted">
          {playbooks?.length ?? <NullValue kind="pending" reason="Playbooks not loaded yet" />} read-only base
          playbooks
        </span>
      }
    >
      <div className={styles.books}>
        <ul>
          {playbooks?.map((playbook) => (
            <li key={playbook.slug}>
              <button
                type="button"
                aria-current={playbook.slug === slug || undefined}
                data-offline-ok=""
                onClick={() => setSlug(playbook.slug)}
              >
                <span className="clip" {...tip(`${playbook.slug}.md`, `${playbook.slug}.md`)}>
                  {playbook.slug}.md
                </span>
                <span className="small muted">v{playbook.version}</span>
              </button>
            </li>
          ))}
        </ul>
        <PlaybookDetail key={slug} slug={slug} />
      </div>
    </Section>
  );
}

function PlaybookDetail({ slug }: { slug: string }) {
  const query = useCall('playbooks.get', { slug, siteUid: null }, { invalidateDomains: ['policy'] });
  const [typed, setTyped] = useState<string | null>(null);
  const act = useAct('Could not save playbook addendum.', { on: `addendum ${slug}` });
  const notices = useNotices();
  if (!query.data)
    return (
      <p className="muted">
        {(query.error && inWords(query.error)) ?? 'Select a versioned playbook to inspect.'}
      </p>
    );

  const { summary, baseMarkdown, addendumMarkdown } = query.data;
  // What would be saved over an addendum that nobody has read would erase it.
  const isUnread = addendumMarkdown === null || query.stale || query.error !== undefined;
  const addendum = typed ?? addendumMarkdown ?? '';
  const save = () =>
    act.run(async () => {
      await invoke('playbooks.saveAddendum', { slug, siteUid: null, addendumMarkdown: addendum });
      query.show({ ...query.data!, addendumMarkdown: addendum });
      // What was typed since it was sent stays.
      setTyped((now) => (now === typed ? null : now));
      notices.tell(`Saved global addendum for "${slug}.md". Base playbook remains read-only.`);
    });
  return (
    <div className={styles.detail}>
      <header>
        <b className="strong">{summary.title}</b>
        <span className="mono muted">
          {slug}.md · v{summary.version} · Read-only base
        </span>
        <StatusBadge tone="neutral" icon="none" label="Read-Only Base" />
      </header>
      <CodeSheet scrolls>{baseMarkdown}</CodeSheet>
      <TextAreaField
        label="Runtime Operator Addendum (appended cleanly at runtime — never forks base playbook)"
        placeholder="Add studio-specific rules appended to this playbook…"
        hint={isUnread && 'It can be read and changed once the service answers.'}
        mono
        disabled={isUnread}
        value={addendum}
        onChange={setTyped}
      />
      <Button disabled={isUnread || act.isBusy} onClick={save}>
        Save Addendum
      </Button>
    </div>
  );
}
