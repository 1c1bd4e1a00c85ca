import { useState } from 'react';
import { Section } from '../../../components/pieces/section.tsx';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import styles from './agents-group.module.css';
import { CopyText } from './copy-text.tsx';
import { examplePrompt, PROMPT_KINDS, type PromptKind, siteIdentifier } from './prompts.ts';
import { NoSite, type PromptSite, SiteChoice } from './site-choice.tsx';

interface PromptCardProps {
  site: PromptSite | undefined;
  onSelectSite: (siteUid: string) => void;
}

/** Something to ask a connected agent, to see what it can do. */
export function PromptCard({ site, onSelectSite }: PromptCardProps) {
  const [kind, setKind] = useState<PromptKind>('sites_find');
  const identifier = siteIdentifier(site);
  const prompt = examplePrompt(kind, identifier);
  return (
    <Section level={3} title="Try a read-only prompt" data-offline-ok="">
      <div className={styles.picks}>
        <SelectField
          label="Prompt task"
          layout="bare"
          options={PROMPT_KINDS.map((option) => ({
            ...option,
            disabled: identifier === null && option.value !== 'sites_find',
          }))}
          value={kind}
          onChange={setKind}
        />
        {kind !== 'sites_find' && site && (
          <SiteChoice label="Site for this prompt" site={site} onSelect={onSelectSite} />
        )}
        <CopyText label="Copy prompt" text={prompt} />
      </div>
      <blockquote className={styles.prompt}>
        {prompt ?? 'Select a tracked site in the portfolio first.'}
      </blockquote>
      {!site && <NoSite>Add a site in Portfolio to prepare briefings and search comparisons.</NoSite>}
    </Section>
  );
}
