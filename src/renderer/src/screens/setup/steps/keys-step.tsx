/*
 * Explains and collects two separate credentials, the PageSpeed Insights key and the DataForSEO
 * login. It waits for the app settings, since the text quotes the current spend limits from them.
 * Each form stands in a section of its own and is given no props, so saving is left to the forms.
 */
import { PRODUCT_NAME } from '#shared/brand.ts';
import { inWords } from '../../../bridge/in-words.ts';
import { formatMicrosCompact } from '../../../components/format/money.ts';
import { LinkButton } from '../../../components/pieces/button.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import { PagespeedKeyForm } from '../../settings/connections/pagespeed-key-form.tsx';
import { DataForSeoLoginForm } from '../../settings/spend/dataforseo-login-form.tsx';
import { useAppSettings } from '../../settings/use-app-settings.ts';
import { StepLoading, StepUnreadable } from './step-notices.tsx';
import styles from './steps.module.css';

/** What each key is for and who charges for it, before it is asked for. */
export function KeysStep({ onOpenSpend }: { onOpenSpend: () => void }) {
  const { data, error, reload } = useAppSettings();
  // Order matters: the error is tested before the missing data, or a failed read would show as
  // loading for good. Once there is data, a later error does not take the forms, and what was
  // typed in them, off the screen.
  if (!data && error)
    return <StepUnreadable what="the saved keys" message={inWords(error)} onRetry={reload} />;
  if (!data) return <StepLoading what="the saved keys" />;
  // Safe to read only after both returns above, which leave data defined. The three amounts go
  // through formatMicrosCompact into the sentence below, so the limits named there follow the
  // settings.
  const { runCapMicros, dailyCapMicros, monthlySiteCapMicros } = data.spendCaps;
  return (
    <div className={styles.body}>
      <Section level={3} title="PageSpeed Insights key" className={styles.key}>
        <p className="prose">
          What it is for: measuring how fast each site’s pages load, once a day. Google refuses most of these
          checks without a key. You make the key in your own Google Cloud project. {PRODUCT_NAME} neither
          charges for it nor knows Google’s quota or charges: the project’s quotas page in Google Cloud shows
          them.
        </p>
        <PagespeedKeyForm />
      </Section>
      <Section level={3} title="DataForSEO login (optional)" className={styles.key}>
        <p className="prose">
          What it is for: paid rank tracking, local map grids and competitor checks. DataForSEO bills you
          directly for each request, at its own prices, which {PRODUCT_NAME} neither sets nor states. Before
          any paid run {PRODUCT_NAME} shows its estimate in US$, and it stops at your spend limits, now{' '}
          {formatMicrosCompact(runCapMicros)} a run, {formatMicrosCompact(dailyCapMicros)} a day and{' '}
          {formatMicrosCompact(monthlySiteCapMicros)} a month for each site.
        </p>
        <LinkButton onClick={onOpenSpend}>
          How spend limits work (Settings › Paid data and spend limits)
        </LinkButton>
        <DataForSeoLoginForm />
      </Section>
    </div>
  );
}
