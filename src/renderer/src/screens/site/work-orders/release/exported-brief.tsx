import type { BridgeResult } from '#bridge/bridge-types.ts';
import { CodeSheet } from '../../../../components/pieces/code-sheet.tsx';
import { CopyButton } from '../../../../components/pieces/copy-button.tsx';
import styles from './exported-brief.module.css';

export type Brief = BridgeResult<'workOrders.exportBrief'>;

/** An order in words that need nothing else to be understood. */
export function ExportedBrief({ brief: { filePath, markdown } }: { brief: Brief }) {
  return (
    <div className={styles.brief}>
      <header>
        <span className="small muted">Markdown brief {filePath && `· ${filePath}`}</span>
        <CopyButton label="Copy Markdown" text={() => markdown} refused="Clipboard unavailable." />
      </header>
      <CodeSheet scrolls>{markdown}</CodeSheet>
    </div>
  );
}
