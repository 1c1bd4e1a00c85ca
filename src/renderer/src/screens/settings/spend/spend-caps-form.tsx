import type { FormEvent } from 'react';
import { useNotices } from '../../../acts/notices.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { formatMicrosCompact } from '../../../components/format/money.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { NumberField } from '../../../components/pieces/text-field.tsx';
import { useAppSettings } from '../use-app-settings.ts';
import { useTyped } from '../use-typed.ts';
import { CAP_LABELS, CAPS, type CapTexts, capText, changedCaps } from './spend-caps.ts';
import styles from './spend-group.module.css';

/** What no paid request may exceed. */
export function SpendCapsForm() {
  const settings = useAppSettings();
  const caps = settings.data?.spendCaps;
  const { typed, type, saved } = useTyped<CapTexts>();
  const notices = useNotices();
  const saving = useAct('Could not update spend caps.');

  async function save(event: FormEvent) {
    event.preventDefault();
    if (!caps) return;
    // Beside a refusal, word of an earlier change would read as if this one had been saved.
    notices.clear('notice');
    await saving.run(async () => {
      const changes = changedCaps(caps, typed);
      const isChanged = Object.keys(changes).length > 0;
      if (isChanged) settings.show(await invoke('settings.update', changes));
      saved();
      notices.tell(
        isChanged
          ? 'Updated integer micro-dollar spend caps.'
          : 'These spend caps hold already. Nothing was changed.',
      );
    });
  }
  return (
    <form aria-label="Spend limits" className={styles.caps} onSubmit={save}>
      {CAPS.map((cap) => (
        <NumberField
          key={cap}
          layout="line"
          label={CAP_LABELS[cap]}
          disabled={!caps}
          value={caps ? (typed[cap] ?? capText(caps[cap])) : ''}
          onChange={(text) => type({ [cap]: text })}
        />
      ))}
      <footer>
        <span className="small muted num">
          Active caps:{' '}
          {caps
            ? `${formatMicrosCompact(caps.runCapMicros)}/run · ${formatMicrosCompact(caps.dailyCapMicros)}/day`
            : 'unknown until the daemon answers'}
        </span>
        <Button
          type="submit"
          look="primary"
          disabled={caps ? saving.isBusy : 'The caps that hold now have not been read yet.'}
        >
          Save Spend Caps
        </Button>
      </footer>
    </form>
  );
}
