/*
 * Renders a form that saves a site's data to a path and reports the outcome below the button. The
 * path comes from typing or from a chosen folder joined to a suggested name. Submitting starts a
 * job over the bridge, waits until that job has ended, and then either throws its problem or shows
 * its result and tells the parent through onExported.
 */
import { type FormEvent, useState } from 'react';
import type { SitePurgePlan } from '#bridge/calls/sites-calls.ts';
import { useAct } from '../../acts/use-act.ts';
import { invoke } from '../../bridge/invoke.ts';
import { followJob } from '../../jobs/follow-job.ts';
import { jobProblem } from '../../jobs/job-words.ts';
import { Banner } from '../pieces/banner.tsx';
import { Button } from '../pieces/button.tsx';
import { chooseFolder } from '../pieces/choose-path.ts';
import { PathField } from '../pieces/path-field.tsx';
import { exportedWords, exportFileName } from './removal-words.ts';
import styles from './remove-site-card.module.css';

interface ExportSiteProps {
  plan: SitePurgePlan;
  onExported: () => void;
}

/** Writes everything that is held of a site into a new file. */
export function ExportSite({ plan: { siteUid, slug }, onExported }: ExportSiteProps) {
  const exporting = useAct('The export failed.');
  const [path, setPath] = useState('');
  const [done, setDone] = useState<string | null>(null);
  const fileName = exportFileName(slug);
  const outputPath = path.trim();

  // Null from the folder chooser is handed on as null, so no path is built from it. One trailing
  // slash is dropped before joining: "/exports/" and "/exports" both give
  // "/exports/acme-export-2026-12-08.zip".
  async function chooseFile(): Promise<string | null> {
    const folder = await chooseFolder('Choose where to save the export');
    return folder && `${folder.replace(/\/$/, '')}/${fileName}`;
  }

  async function save(event: FormEvent) {
    event.preventDefault();
    // The button is disabled without a path, yet a path of spaces alone also trims to nothing and
    // must not start a job.
    if (!outputPath) return;
    await exporting.run(async () => {
      const { job } = await invoke('sites.export', { siteUid, outputPath });
      // The invoke call returns a job that may still have to run, so the result is read from the
      // ended job and not from the first reply.
      const ended = await followJob(job.id);
      const problem = jobProblem(ended);
      // Throwing skips the two calls below, so a job that ended with a problem is neither
      // announced as saved nor counted as an export.
      if (problem) throw new Error(`The export did not finish. ${problem}`);
      setDone(exportedWords(ended));
      onExported();
    });
  }
  return (
    <form aria-label="Export this site" className={styles.export} onSubmit={save}>
      <PathField
        label="Export to a new .zip file"
        hint="Tables as CSV files (they open in Excel, Numbers or Google Sheets), the evidence files, and a README. An existing file is never replaced."
        placeholder={`/path/to/${fileName}`}
        chooseLabel="Folder"
        choose={chooseFile}
        value={path}
        onChange={setPath}
      />
      <Button
        type="submit"
        disabled={
          (!outputPath && 'Name the file first.') || (exporting.isBusy && 'The site is being exported.')
        }
      >
        {exporting.isBusy ? 'Exporting…' : 'Export'}
      </Button>
      {done && <Banner tone="pass">{done}</Banner>}
    </form>
  );
}
