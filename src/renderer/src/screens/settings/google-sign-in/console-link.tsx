import { ExternalLink } from 'lucide-react';
import { GOOGLE_CONSOLE } from '#shared/google-console.ts';
import { useAct } from '../../../acts/use-act.ts';
import { invoke } from '../../../bridge/invoke.ts';
import { Button } from '../../../components/pieces/button.tsx';
import styles from './google-sign-in.module.css';

/** Opens a page of Google Cloud in the system's browser. */
export function ConsoleLink({ href, children }: { href: string; children: string }) {
  const { run } = useAct('Could not open the link in your browser.');
  return (
    <Button
      size="small"
      icon={ExternalLink}
      data-offline-ok=""
      onClick={() => run(() => invoke('app.openExternal', { url: href }))}
    >
      {children}
    </Button>
  );
}

/** The pages on which a key for page speed is made. */
export function PagespeedKeyLinks() {
  return (
    <div className={styles.links}>
      <ConsoleLink href={GOOGLE_CONSOLE.pageSpeedApi}>PageSpeed Insights API</ConsoleLink>
      <ConsoleLink href={GOOGLE_CONSOLE.credentials}>Credentials page</ConsoleLink>
    </div>
  );
}

/** The pages on which a project's three interfaces are switched on. */
export function ApiLinks() {
  return (
    <div className={styles.links}>
      <ConsoleLink href={GOOGLE_CONSOLE.searchConsoleApi}>Google Search Console API</ConsoleLink>
      <ConsoleLink href={GOOGLE_CONSOLE.analyticsAdminApi}>Google Analytics Admin API</ConsoleLink>
      <ConsoleLink href={GOOGLE_CONSOLE.analyticsDataApi}>Google Analytics Data API</ConsoleLink>
    </div>
  );
}
