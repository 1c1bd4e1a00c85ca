import { Trash2, TriangleAlert } from 'lucide-react';
import { type FormEvent, type ReactNode, useId, useRef, useState } from 'react';
import { Button } from './button.tsx';
import styles from './confirm-dialog.module.css';
import { Dialog, DialogActions } from './dialog.tsx';
import { TextField } from './text-field.tsx';

export interface ConfirmRequest {
  /** A question that names the action and the thing. */
  title: string;
  /** What will happen, in plain words. */
  body: ReactNode;
  /** Names the action: "Compact storage" */
  confirmLabel: string;
  cancelLabel?: string;
  /** "danger" when absent */
  tone?: 'danger' | 'caution';
  /** What can't be brought back. */
  irreversible?: string | null;
  /** A phrase to type first, for what destroys data for good. */
  typed?: { phrase: string; label?: string };
}

interface ConfirmDialogProps {
  request: ConfirmRequest;
  onClose(confirmed: boolean): void;
}

/** Asked through `useConfirm`. The safe choice has focus, so a hasty Enter changes nothing. */
export function ConfirmDialog({ request, onClose }: ConfirmDialogProps) {
  const { typed, irreversible, tone = 'danger' } = request;
  const [text, setText] = useState('');
  const safeChoice = useRef<HTMLButtonElement>(null);
  const bodyId = useId();
  const matches = !typed || text.trim() === typed.phrase.trim();

  function confirm(event: FormEvent) {
    event.preventDefault();
    if (matches) onClose(true);
  }

  return (
    <Dialog
      role="alertdialog"
      title={request.title}
      icon={tone === 'danger' ? Trash2 : TriangleAlert}
      tone={tone === 'danger' ? 'fail' : 'warn'}
      describedBy={bodyId}
      initialFocus={safeChoice}
      onClose={() => onClose(false)}
    >
      <div id={bodyId} className={styles.body}>
        <div>{request.body}</div>
        {irreversible && (
          <p className={styles.irreversible}>
            <b>Cannot be undone.</b> <span className="muted">{irreversible}</span>
          </p>
        )}
      </div>
      <form className={styles.form} onSubmit={confirm}>
        {typed && (
          <TextField
            label={
              <>
                {typed.label ?? 'To confirm, type'} <span className="mono">{typed.phrase}</span>
              </>
            }
            value={text}
            onChange={setText}
            mono
            autoComplete="off"
            spellCheck={false}
          />
        )}
        <DialogActions>
          <Button ref={safeChoice} onClick={() => onClose(false)}>
            {request.cancelLabel ?? 'Cancel'}
          </Button>
          <Button type="submit" look={tone === 'danger' ? 'danger' : undefined} disabled={!matches}>
            <span className="clip">{request.confirmLabel}</span>
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  );
}
