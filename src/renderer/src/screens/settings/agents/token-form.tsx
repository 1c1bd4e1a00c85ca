import { Eye, EyeOff } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { Act } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { TextField } from '../../../components/pieces/text-field.tsx';
import styles from './agents-group.module.css';
import { CopyText } from './copy-text.tsx';

const ACCESS = [
  { value: 'read', label: 'Read only' },
  { value: 'read_write', label: 'Read and write' },
] as const;
type Access = (typeof ACCESS)[number]['value'];

const HINTS: Readonly<Record<Access, string>> = {
  read: 'Read all sites. Use a separate token for each client.',
  read_write: 'Can also change Work Orders and run paid checks within your spend limits.',
};

/** A token right after it was made: the only time that anybody sees it */
export interface IssuedToken {
  id: string;
  label: string;
  access: Access;
  rawToken: string;
}

interface TokenFormProps {
  /** Whether one is being made also matters to who chooses the client. */
  act: Act;
  suggested: string;
  issued: IssuedToken | null;
  unavailable: boolean;
  /** A token of this client is waited for already: the next step is elsewhere. */
  isTracking: boolean;
  onIssued: (token: IssuedToken) => void;
  onDone: () => void;
}

/** Makes a token for one client. */
export function TokenForm(props: TokenFormProps) {
  const { act, suggested, issued, unavailable, isTracking, onIssued, onDone } = props;
  const [typed, setTyped] = useState<string | null>(null);
  const [chosen, setChosen] = useState<Access>('read');
  const label = issued?.label ?? typed ?? suggested;
  const access = issued?.access ?? chosen;
  const isFixed = act.isBusy || issued !== null;
  const name = label.trim();

  function create(event: FormEvent) {
    event.preventDefault();
    if (issued || !name || unavailable) return;
    void act.run(async () => {
      const { token, rawToken } = await invoke('mcp.tokens.create', { label: name, role: 'profile', access });
      onIssued({ id: token.id, label: token.label, access, rawToken });
    });
  }
  return (
    <>
      <form className={styles.stack} onSubmit={create}>
        <TextField
          label="Token label"
          layout="bare"
          placeholder="Token label, e.g. laptop"
          maxLength={80}
          disabled={isFixed}
          value={label}
          onChange={setTyped}
        />
        <div className={styles.line}>
          <SelectField
            label="Token access"
            layout="bare"
            options={ACCESS}
            value={access}
            disabled={isFixed}
            onChange={setChosen}
          />
          <Button
            type="submit"
            {...(!isTracking && { look: 'primary' })}
            disabled={isFixed || !name || unavailable}
          >
            {act.isBusy ? 'Creating…' : 'Create Token'}
          </Button>
        </div>
        <p className="small muted">{HINTS[access]}</p>
      </form>
      {issued && <Issued token={issued} onDone={onDone} />}
    </>
  );
}

function Issued({ token: { rawToken }, onDone }: { token: IssuedToken; onDone: () => void }) {
  const [isRevealed, setIsRevealed] = useState(false);
  return (
    <div className={styles.issued} data-offline-ok="">
      <p>Save this token in the client’s private settings before choosing Done. It won’t be shown again.</p>
      {isRevealed && <p className="mono">{rawToken}</p>}
      <div className={styles.acts}>
        <CopyText label="Copy token" look="primary" text={rawToken} />
        <Button
          size="small"
          icon={isRevealed ? EyeOff : Eye}
          aria-expanded={isRevealed}
          onClick={() => setIsRevealed(!isRevealed)}
        >
          {isRevealed ? 'Hide' : 'Reveal'}
        </Button>
        <Button size="small" onClick={onDone}>
          Done
        </Button>
      </div>
    </div>
  );
}
