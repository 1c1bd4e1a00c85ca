/*
 * A form for an answer that was obtained elsewhere: the engine, the prompt, the full text and the
 * cited addresses. Saving trims the texts, splits the addresses into a list and sends them over
 * the bridge, which returns a scored summary. The form is then emptied and closed, and a notice
 * gives the result. Each of the three texts lives in one state object under the name that `edit`
 * is given.
 */
import { X } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { BridgeInput } from '#bridge/bridge-types.ts';
import { useNotices } from '../../../../acts/notices.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { Button, IconButton } from '../../../../components/pieces/button.tsx';
import { Panel } from '../../../../components/pieces/section.tsx';
import { SelectField } from '../../../../components/pieces/select-field.tsx';
import { TextAreaField } from '../../../../components/pieces/text-area-field.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import { answerSourceNames } from '../../assistant-names.ts';
import { citedAddresses } from './cited-addresses.ts';
import styles from './forms.module.css';

/**
 * Taken from the call's own input, so the options below can't name an engine that the call doesn't
 * accept.
 */
type Engine = BridgeInput<'visibility.importManual'>['engine'];

const ENGINES: { value: Engine; label: string }[] = [
  { value: 'claude', label: 'Claude (Manual Evidence)' },
  { value: 'perplexity', label: 'Perplexity (Manual Evidence)' },
];
/**
 * Serves as the first state and as the reset after saving; its keys are also the names that `edit`
 * allows.
 */
const NO_TEXTS = { prompt: '', answer: '', addresses: '' };

interface OwnAnswerFormProps {
  siteUid: string;
  /** It keeps what was typed. */
  hidden: boolean;
  onClose: () => void;
}

/** Takes an answer that the owner copied from an assistant that can't be asked from here. */
export function OwnAnswerForm({ siteUid, hidden, onClose }: OwnAnswerFormProps) {
  const notices = useNotices();
  const { run, isBusy } = useAct('Failed to import manual visibility evidence.');
  const [engine, setEngine] = useState<Engine>('claude');
  const [texts, setTexts] = useState(NO_TEXTS);
  // Makes the change handler for one field. It builds on the state before, so the other two texts
  // are kept: edit('prompt')('x') replaces only `prompt`.
  const edit = (name: keyof typeof NO_TEXTS) => (text: string) =>
    setTexts((before) => ({ ...before, [name]: text }));

  async function save(event: FormEvent) {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault();
    const [prompt, answerText] = [texts.prompt.trim(), texts.answer.trim()];
    // The fields' `required` lets a text of spaces through, so the trimmed texts are checked
    // again. Nothing is sent then, and the form stays as it is.
    if (!prompt || !answerText) return;
    await run(async () => {
      // The addresses are optional: an empty field gives an empty list, and the answer is still
      // saved.
      const citations = citedAddresses(texts.addresses);
      const { summary } = await invoke('visibility.importManual', {
        siteUid,
        engine,
        prompt,
        answerText,
        citations,
      });
      // Reached only after the import has succeeded. If the call rejects, the form stays open with
      // its texts, and the owner can try again. The chosen engine is kept either way.
      setTexts(NO_TEXTS);
      onClose();
      // One pasted answer is one run, which is what the fallback says where the summary has no
      // label.
      const confidence = summary.confidenceLabel ?? '1/1 runs';
      notices.tell(
        `Imported ${answerSourceNames[engine]} evidence (${confidence}) · matched ${summary.matchedEntities.length} entity signal(s).`,
      );
    });
  }
  return (
    <Panel hidden={hidden} className={styles.panel}>
      <form aria-label="Import Manual Claude or Perplexity Evidence" className={styles.form} onSubmit={save}>
        <header>
          <h3 className="head">Add a Claude or Perplexity answer by hand (US$0)</h3>
          <IconButton icon={X} size="small" label="Close manual evidence form" onClick={onClose} />
        </header>
        <SelectField label="Engine" options={ENGINES} value={engine} onChange={setEngine} />
        <TextField
          label="Prompt Asked"
          required
          placeholder="e.g. Best emergency plumber in Fremantle WA"
          value={texts.prompt}
          onChange={edit('prompt')}
        />
        <TextAreaField
          label="The full answer (kept as evidence)"
          required
          placeholder="Paste the complete answer text so entity name, phone, and competitor mentions are scored honestly…"
          value={texts.answer}
          onChange={edit('answer')}
        />
        <TextAreaField
          label="Cited URLs (optional, one per line)"
          mono
          placeholder={'https://example.com/plumbers\nhttps://example.org/reviews'}
          value={texts.addresses}
          onChange={edit('addresses')}
        />
        <footer>
          <Button type="submit" disabled={isBusy}>
            {isBusy ? 'Scoring…' : 'Score & Save Manual Evidence (US$0)'}
          </Button>
        </footer>
      </form>
    </Panel>
  );
}
