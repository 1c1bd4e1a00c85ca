import { ExternalLink } from 'lucide-react';
import { useNotices } from '../../../../../acts/notices.ts';
import { openExport } from '../../../../../acts/open-export.ts';
import { useAct } from '../../../../../acts/use-act.ts';
import { LinkButton } from '../../../../../components/pieces/button.tsx';
import { StatusBadge } from '../../../../../components/pieces/status-badge.tsx';
import styles from './exports.module.css';

interface RecordedFileProps {
  siteUid: string;
  exportId: string;
  /** For those who can't see which row it stands in */
  exportName: string;
  format: 'html' | 'pdf';
  path: string | null;
  /** Whether it is still where it was saved, as far as anybody can say */
  exists: boolean | null | undefined;
}

const WORDS = {
  html: { file: 'HTML file', none: 'None recorded' },
  pdf: { file: 'PDF', none: 'Not saved as a PDF' },
};

/** Opened by the name of its export: the window never says which file to open. */
export function RecordedFile({ siteUid, exportId, exportName, format, path, exists }: RecordedFileProps) {
  const notices = useNotices();
  const act = useAct('The file could not be opened.');
  const words = WORDS[format];
  if (!path) return <span className="muted">{words.none}</span>;
  if (exists === false) {
    return (
      <div className={styles.gone}>
        <StatusBadge tone="warn" label="Missing" /> The {words.file} is no longer where it was saved.
        <p className="muted mono">
          Was <Path path={path} />
        </p>
      </div>
    );
  }
  const open = () =>
    act.run(async () => {
      await openExport({ siteUid, exportId, format });
      notices.clear('notice');
    });
  return (
    <>
      <Path path={path} />
      <LinkButton
        aria-label={`Open the ${words.file} of ${exportName}`}
        disabled={act.isBusy}
        onClick={() => void open()}
      >
        {act.isBusy ? 'Opening…' : 'Open'}
        <ExternalLink />
      </LinkButton>
    </>
  );
}

/** Cut at its start: paths differ at their end. */
function Path({ path }: { path: string }) {
  return (
    <span className={styles.path} data-tip={path}>
      <bdi>{path}</bdi>
    </span>
  );
}
