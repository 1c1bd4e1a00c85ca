import { Plus, RefreshCw } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import type { SiteRecord } from '#bridge/records/site-record.ts';
import type { InboxSiteLens } from '#shared/inbox/inbox-vocabulary.ts';
import { useCall } from '../../bridge/use-call.ts';
import { emptyListText } from '../../components/format/empty-list-text.ts';
import { plural } from '../../components/format/figures.ts';
import { Answer } from '../../components/pieces/answer.tsx';
import { Banner } from '../../components/pieces/banner.tsx';
import { Button, IconButton } from '../../components/pieces/button.tsx';
import { ScreenHead } from '../../components/pieces/screen-head.tsx';
import { EmptyState } from '../../components/pieces/section-state.tsx';
import { StaleNote } from '../../components/pieces/stale-note.tsx';
import { Table } from '../../components/pieces/table.tsx';
import { AddSiteForm } from '../../components/site/add-site-form.tsx';
import styles from './portfolio-screen.module.css';
import { siteColumns } from './site-columns.tsx';

interface PortfolioScreenProps {
  onSelectSite: (siteUid: string, lens?: InboxSiteLens) => void;
}

/** Every tracked site in one table, and the form that adds one. */
export function PortfolioScreen({ onSelectSite }: PortfolioScreenProps) {
  const list = useCall(
    'portfolio.list',
    { group: 'all' },
    { invalidateDomains: ['sites', 'runs', 'timeline', 'spend'] },
  );
  const [showAdd, setShowAdd] = useState(false);
  const [notice, setNotice] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const addButton = useRef<HTMLButtonElement>(null);
  const columns = useMemo(() => siteColumns(onSelectSite), [onSelectSite]);

  useEffect(() => {
    if (showAdd) document.getElementById('add-site-name')?.focus();
  }, [showAdd]);

  function closeForm() {
    setShowAdd(false);
    addButton.current?.focus();
  }

  function welcome({ name, domain }: SiteRecord) {
    closeForm();
    setNotice(`Added "${name}" (${domain}) in Audit-Only mode.`);
    list.reload();
  }

  const count = plural(list.data?.rows.length ?? 0, 'site');
  return (
    <section aria-label="Portfolio Instrument Table">
      <ScreenHead
        title="Portfolio"
        note={
          <span role="status">
            {emptyListText(list, 'Site list unavailable', 'Loading sites…', `${count} · 28-day site metrics`)}
          </span>
        }
        actions={
          <>
            {list.stale && list.readAt && <StaleNote since={list.readAt} />}
            <IconButton icon={RefreshCw} label="Refresh portfolio" onClick={list.reload} />
            <Button
              ref={addButton}
              icon={Plus}
              look={showAdd ? undefined : 'primary'}
              aria-expanded={showAdd}
              onClick={() => setShowAdd(!showAdd)}
            >
              Add Site
            </Button>
          </>
        }
      />
      <div className={styles.above}>
        {notice && (
          <Banner
            tone="pass"
            actions={
              <Button look="quiet" size="small" onClick={() => setNotice(null)}>
                Dismiss
              </Button>
            }
          >
            {notice}
          </Banner>
        )}
        {error && <Banner tone="fail">{error}</Banner>}
        {showAdd && <AddSiteForm onCreated={welcome} onError={setError} onClose={closeForm} />}
      </div>
      <div className={styles.list}>
        <Answer query={list} unread="The site list could not be read">
          {({ rows }) =>
            rows.length === 0 ? (
              <EmptyState title="Track your first site">
                Select <b>Add Site</b> to track a domain, or import an existing portfolio in Settings.
              </EmptyState>
            ) : (
              <Table
                label="Sites in the portfolio"
                regionLabel="Portfolio metrics"
                columns={columns}
                rows={rows}
                rowKey={({ site_uid }) => site_uid}
                rowProps={({ site_uid }) => ({ onClick: () => onSelectSite(site_uid) })}
                density="tight"
              />
            )
          }
        </Answer>
      </div>
    </section>
  );
}
