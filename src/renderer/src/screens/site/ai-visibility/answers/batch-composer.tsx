/*
 * Collects prompts, engines and a sample count, and asks what a batch of them would cost. Nothing
 * is bought here: the call is a dry run, and its result goes to BatchPrice, where it can be
 * confirmed. Until the cost is known, the request is cut down to a small check, whatever was typed
 * or chosen.
 */
import { useState } from 'react';
import type { BridgeResult } from '#bridge/bridge-types.ts';
import { useAct } from '../../../../acts/use-act.ts';
import { invoke } from '../../../../bridge/invoke.ts';
import { Button } from '../../../../components/pieces/button.tsx';
import { Choice } from '../../../../components/pieces/choice.tsx';
import { Panel } from '../../../../components/pieces/section.tsx';
import { TextAreaField } from '../../../../components/pieces/text-area-field.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import { BATCH_FAILED, BatchPrice } from './batch-price.tsx';
import styles from './forms.module.css';

const SAMPLES = [
  { value: 3, label: '3 samples a prompt' },
  { value: 1, label: '1 sample a prompt' },
];
/**
 * The button and the messages say "2-prompt" in words of their own, so they have to change along
 * with this number.
 */
const PROOF_PROMPTS = 2;

interface BatchComposerProps {
  siteUid: string;
  /** It keeps what was typed, and the price. */
  hidden: boolean;
  /** Whether a small run has shown what an answer costs. Until then only that one is offered. */
  isCostKnown: boolean;
}

export function BatchComposer({ siteUid, hidden, isCostKnown }: BatchComposerProps) {
  const { run, isBusy } = useAct(BATCH_FAILED);
  const [text, setText] = useState('');
  const [chatgpt, setChatgpt] = useState(true);
  const [gemini, setGemini] = useState(true);
  const [samples, setSamples] = useState(3);
  // The price is kept with the text it was asked for, so the two can be compared when drawing.
  const [priced, setPriced] = useState<{ text: string; price: BridgeResult<'visibility.runBatch'> } | null>(
    null,
  );
  // Blank lines and outer spaces don't count: "a\n\n b " gives two prompts, "a" and "b".
  const prompts = text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

  // Runs as an act, so `isBusy` bars a second request while one is under way.
  const askPrice = () =>
    run(async () => {
      const engines = [...(chatgpt ? ['chatgpt' as const] : []), ...(gemini ? ['gemini' as const] : [])];
      // Thrown before the call, so with no engine ticked nothing is asked of the bridge.
      if (engines.length === 0) throw new Error('Select at least one LLM engine (ChatGPT or Gemini).');
      // With 5 prompts typed and 3 samples chosen, a cost check still sends only the first 2
      // prompts, with 1 sample each. Once the cost is known, all 5 go out with 3 samples.
      const price = await invoke('visibility.runBatch', {
        siteUid,
        engines,
        dryRun: true,
        isCostProofRun: !isCostKnown,
        prompts: isCostKnown ? prompts : prompts.slice(0, PROOF_PROMPTS),
        samples: isCostKnown ? samples : 1,
      });
      // `text` is the one from the moment of the click, even if the field was edited while the
      // call ran.
      setPriced({ text, price });
    });
  // A price that arrives after the text was changed is that of another text.
  const shown = priced?.text === text ? priced.price : null;
  return (
    <Panel hidden={hidden} className={`${styles.panel} ${styles.composer}`}>
      <div className={styles.form}>
        <TextAreaField
          label="Locality-Aware Prompts (one per line · queued Standard DataForSEO LLM Scraper with 31-day receipt TTL)"
          placeholder={
            'Who is a reliable emergency plumber in Perth WA?\nBest licensed hot water repair service near Fremantle'
          }
          value={text}
          onChange={(changed) => {
            setText(changed);
            setPriced(null);
          }}
        />
        <div className={styles.line}>
          <Checkbox label="ChatGPT (web search)" checked={chatgpt} onChange={setChatgpt} />
          <Checkbox label="Gemini (web search)" checked={gemini} onChange={setGemini} />
          <Choice
            label="Sample count per prompt"
            options={SAMPLES}
            value={samples}
            onChange={setSamples}
            data-offline-ok=""
          />
          <Button
            look={shown ? undefined : 'primary'}
            disabled={
              isBusy || (prompts.length === 0 && 'Enter at least one locality-aware prompt (one per line).')
            }
            onClick={askPrice}
          >
            {isCostKnown ? `Dry-Run ${samples}× Batch Cost (US$0)` : 'Price a 2-prompt cost check (US$0)'}
          </Button>
        </div>
      </div>
      {shown && <BatchPrice price={shown} onClose={() => setPriced(null)} />}
    </Panel>
  );
}
