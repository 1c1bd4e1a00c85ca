import { Plus } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { MAX_SITE_WATCHES } from '#shared/history/site-watches.ts';
import { Button } from '../pieces/button.tsx';
import { Choice } from '../pieces/choice.tsx';
import { TextField } from '../pieces/text-field.tsx';
import styles from './site-watchlist.module.css';
import { MAX_QUERY_LENGTH, type WatchesHandle, type WatchKind } from './use-site-watches.ts';

interface WatchFormProps {
  watches: WatchesHandle;
  /** How many watches the site has */
  count: number;
}

const FIELDS = {
  page: {
    label: 'Exact page path',
    placeholder: '/services/',
    maxLength: 2048,
    hint: 'Use the exact path including any trailing slash. Leave off query strings and fragments.',
  },
  query: {
    label: 'Exact search query',
    placeholder: 'Search term as reported by Google',
    maxLength: MAX_QUERY_LENGTH,
    hint: 'Match the exact spelling and case. Google may withhold low-volume queries.',
  },
};

export function WatchForm({ watches: { pending, change }, count }: WatchFormProps) {
  const [kind, setKind] = useState<WatchKind>('page');
  const [typed, setTyped] = useState('');
  const value = typed.trim();
  const { hint, ...field } = FIELDS[kind];

  async function add(event: FormEvent) {
    event.preventDefault();
    if (value && (await change(kind, value, true))) setTyped('');
  }
  return (
    <form className={styles.form} onSubmit={add}>
      <Choice
        label="Watch type"
        size="large"
        options={[
          { value: 'page', label: 'Page', disabled: pending },
          { value: 'query', label: 'Search query', disabled: pending },
        ]}
        value={kind}
        onChange={(next) => {
          if (next === kind) return;
          setKind(next);
          setTyped('');
        }}
      />
      <TextField
        {...field}
        layout="bare"
        hint={`${hint} Saved locally · ${count} of ${MAX_SITE_WATCHES} watches.`}
        autoComplete="off"
        spellCheck={false}
        disabled={pending}
        value={typed}
        onChange={setTyped}
      />
      <Button type="submit" icon={Plus} disabled={!value || pending || count >= MAX_SITE_WATCHES}>
        Add watch
      </Button>
    </form>
  );
}
