import { useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { chooseFile, chooseFolder } from '../../../../components/pieces/choose-path.ts';
import { PathField } from '../../../../components/pieces/path-field.tsx';
import { Section } from '../../../../components/pieces/section.tsx';
import { useConfirm } from '../../../../components/pieces/use-confirm.tsx';
import styles from '../data-group.module.css';
import { importQuestion } from './import-question.tsx';
import type { GroupPicks } from './import-text.ts';
import { LegacyImportPlan } from './legacy-import-plan.tsx';

type ImportReport = BridgeResult<'settings.importLegacy'>;

const NO_CHOICE = { groups: {}, ticked: new Set<string>() };

/** Takes over a portfolio that was kept in folders. What it would do is always shown first. */
export function LegacyImportCard() {
  const [root, setRoot] = useState('');
  const [map, setMap] = useState('');
  const [report, setReport] = useState<ImportReport | null>(null);
  const [choice, setChoice] = useState<{ groups: GroupPicks; ticked: ReadonlySet<string> }>(NO_CHOICE);
  const [plannedFor, setPlannedFor] = useState<string | null>(null);
  const notices = useNotices();
  const { confirm, dialog } = useConfirm();
  const importing = useAct('Legacy import failed.', { on: 'legacy import' });
  const seoRoot = root.trim();
  const inputs = `${seoRoot}\n${map.trim()}`;
  const plan = report?.dryRun && plannedFor === inputs ? report : null;

  async function runLegacyImport(dryRun: boolean) {
    if (!seoRoot) return;
    if (!dryRun && (!plan || !(await confirm(importQuestion(plan, choice, seoRoot))))) return;
    await importing.run(async () => {
      const answer = await invoke('settings.importLegacy', {
        seoRoot,
        googleConfigPath: map.trim() || null,
        dryRun,
        overwriteSiteUids: dryRun ? [] : [...choice.ticked],
        siteGroups: dryRun ? {} : choice.groups,
      });
      setReport(answer);
      setPlannedFor(dryRun ? inputs : null);
      setChoice(NO_CHOICE);
      notices.tell(outcome(answer));
    });
  }
  function toggle(siteUid: string, isTicked: boolean) {
    const ticked = new Set(choice.ticked);
    if (isTicked) ticked.add(siteUid);
    else ticked.delete(siteUid);
    setChoice({ ...choice, ticked });
  }

  return (
    <Section level={3} title="Import sites from the earlier SEO scripts">
      <p className="muted prose">
        Brings in the sites, their releases, their search history files and the DataForSEO records the earlier
        scripts kept. Imported DataForSEO records do not count against today's spend limit.
      </p>
      <div className={`${styles.form} ${styles.paths}`}>
        <PathField
          label="Legacy SEO Root Directory"
          placeholder="/path/to/legacy-seo-root"
          chooseLabel="Browse"
          choose={() => chooseFolder('Choose legacy SEO portfolio root')}
          value={root}
          onChange={setRoot}
        />
        <PathField
          label="Optional Google Property Map JSON"
          placeholder="Optional path to google-config.json"
          chooseLabel="Browse"
          choose={() => chooseFile('Choose Google property map', ['json'])}
          value={map}
          onChange={setMap}
        />
      </div>
      <div className={`${styles.actions} ${styles.result}`}>
        <Button disabled={!seoRoot || importing.isBusy} onClick={() => runLegacyImport(true)}>
          Preview the import
        </Button>
        <Button
          look="primary"
          aria-describedby="run-import"
          disabled={!plan || importing.isBusy}
          onClick={() => runLegacyImport(false)}
        >
          Run the import
        </Button>
      </div>
      <p id="run-import" className={`small muted ${styles.result}`}>
        {plan
          ? 'Imports what the preview below shows. Sites already here change only if you tick them.'
          : 'Preview the import first: it writes nothing and shows which sites already here the import would change.'}
      </p>
      {report && (
        <>
          <Summary {...report} />
          <LegacyImportPlan
            dryRun={report.dryRun}
            existingSites={report.existingSites}
            newSites={report.newSites}
            groups={choice.groups}
            onGroupChange={(slug, group) =>
              setChoice({ ...choice, groups: { ...choice.groups, [slug]: group } })
            }
            ticked={choice.ticked}
            onToggle={toggle}
          />
        </>
      )}
      {dialog}
    </Section>
  );
}

function Summary({ dryRun, warnings, ...counts }: ImportReport) {
  return (
    <div className={styles.summary}>
      <p className="strong">Mode: {dryRun ? 'DRY-RUN PREVIEW' : 'IMPORTED'}</p>
      <p className="num">
        Sites: {counts.sitesImported} · Releases: {counts.releasesImported} · Historical DFS Spend Rows:{' '}
        {counts.spendRowsImported} · Keyword Metrics: {counts.keywordMetricsImported}
      </p>
      {warnings.length > 0 && (
        <>
          <p>Warnings:</p>
          {warnings.map((warning) => (
            <p key={warning}>- {warning}</p>
          ))}
        </>
      )}
    </div>
  );
}

function outcome(report: ImportReport): string {
  const { dryRun, newSites, existingSites, sitesUpdated, sitesLeftAlone, spendRowsImported } = report;
  const added = plural(newSites.length, 'new site');
  return dryRun
    ? `Dry run: nothing was written. It would add ${added}; ${plural(existingSites.length, 'site')} already here stay as they are unless you tick them.`
    : `Imported ${added}, updated ${sitesUpdated} and left ${sitesLeftAlone} as they were; ${plural(spendRowsImported, 'past DataForSEO spend row')} recorded.`;
}
