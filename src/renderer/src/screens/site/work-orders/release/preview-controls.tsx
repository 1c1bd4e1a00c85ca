import { X } from 'lucide-react';
import { cutText } from '#shared/cut-text.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { useCall } from '../../../../bridge/use-call.ts';
import { Button, IconButton } from '../../../../components/pieces/button.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import styles from './preview-controls.module.css';

const LONGEST_LABEL = 120;

interface PreviewControlsProps {
  title: string;
  /** Kept from one order to the next */
  address: string;
  onAddress: (address: string) => void;
}

/** Shows a page that a server on this computer serves, in a window that reaches nothing else. The service isn't needed. */
export function PreviewControls({ title, address, onAddress }: PreviewControlsProps) {
  const list = useCall('preview.list', {});
  const opening = useAct('Preview URL must be http://127.0.0.1:<port>/...');
  const closing = useAct('Could not close preview window.');
  const notices = useNotices();
  const url = address.trim();

  const open = () =>
    opening.run(async () => {
      const label = cutText(`Preview: ${title}`, LONGEST_LABEL);
      const preview = await invoke('preview.open', { url, label });
      notices.tell(
        `Opened isolated preview (${preview.partition}) at ${preview.url} — zero external network allowed.`,
      );
      list.reload();
    });
  const close = (previewId: string) =>
    closing.run(async () => {
      await invoke('preview.close', { previewId });
      list.reload();
    });
  return (
    <div className={styles.previews}>
      <div className={styles.open} data-offline-ok="">
        <TextField
          label="Preview address on this computer"
          layout="bare"
          placeholder="http://127.0.0.1:4321/"
          mono
          spellCheck={false}
          value={address}
          onChange={onAddress}
        />
        <Button size="small" disabled={!url || opening.isBusy} onClick={open}>
          Preview on this computer
        </Button>
      </div>
      {list.data?.previews.map(({ previewId, partition, port }) => (
        <span key={previewId} className={styles.preview} data-offline-ok="">
          <span className="mono">
            {partition} · :{port}
          </span>
          <IconButton
            icon={X}
            label={`Close preview ${previewId}`}
            size="small"
            onClick={() => close(previewId)}
          />
        </span>
      ))}
    </div>
  );
}
