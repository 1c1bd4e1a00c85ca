/*
 * Follows one token until its agent has completed a read. The token is looked up by the tracked id
 * among the server's tokens, and its state is derived at each render, not stored, so newly loaded
 * tokens move the step on by themselves. That state picks the badge, the hint and the button: the
 * first prompt until the read is verified, the investigation prompt after it.
 */
import type { ReactNode } from 'react';
import type { McpToken } from '#bridge/calls/agents-calls.ts';
import { formatTimestamp } from '../../../components/format/dates.ts';
import { Button } from '../../../components/pieces/button.tsx';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { READ_BADGES, type ReadState, readState } from './agent-words.ts';
import styles from './agents-group.module.css';
import { CopyText } from './copy-text.tsx';
import { firstPrompt } from './prompts.ts';
import type { AgentServer } from './use-agent-server.ts';

interface FirstReadProps {
  server: AgentServer;
  /** The token whose first read is waited for */
  trackedId: string | undefined;
  disabled: boolean;
  /** The domain of the site that prompts are about */
  domain: string | undefined;
  investigation: string | null;
  onTrack: (tokenId: string) => void;
}

/** Whether the agent has read something yet: the proof that it is connected. */
export function FirstRead(props: FirstReadProps) {
  const { server, trackedId, disabled, domain, investigation, onTrack } = props;
  // Only tokens that can still make a read are offered. A tracked token that is revoked drops out,
  // which leaves both token and state undefined and brings back the choice. For the same reason
  // 'revoked' does not occur as a state here.
  const choices = server.tokens.filter(
    ({ role, revokedAt, grants }) => role === 'profile' && !revokedAt && grants.includes('read'),
  );
  const token = choices.find(({ id }) => id === trackedId);
  // An unavailable service gives 'offline' even for a token with a first read, so the
  // investigation button then gives way to the first prompt. With no first read but a last use,
  // the state is 'attempted'.
  const state = token && readState(token, server.unavailable);
  return (
    <>
      {choices.length > 0 && (
        <SelectField
          label="Profile to verify"
          layout="bare"
          options={[
            { value: '', label: 'Choose a profile' },
            ...choices.map(({ id, label }) => ({ value: id, label })),
          ]}
          value={token?.id ?? ''}
          disabled={disabled}
          onChange={onTrack}
        />
      )}
      {token && state && <ReadStatus token={token} state={state} />}
      <p className="small muted">{hint(state, choices.length > 0, domain)}</p>
      <div className={styles.acts}>
        {state === 'verified' ? (
          domain && <CopyText label="Copy investigation" look="primary" text={investigation} />
        ) : (
          <>
            {token && (
              <Button size="small" onClick={server.query.reload}>
                Check activity
              </Button>
            )}
            <CopyText
              label="Copy first prompt"
              // While a token is shown, that is to be saved first.
              {...(token && !disabled && { look: 'primary' })}
              text={firstPrompt}
            />
          </>
        )}
      </div>
    </>
  );
}

/**
 * The details follow the state and not merely the fields: an offline token may still carry its
 * firstRead, and shows the badge alone.
 */
function ReadStatus({ token: { firstRead, lastUsedAt }, state }: { token: McpToken; state: ReadState }) {
  return (
    <p className="small" role="status">
      <StatusBadge {...READ_BADGES[state]} />{' '}
      {state === 'verified' && firstRead && (
        <>
          <span className="mono">{firstRead.tool}</span> · {formatTimestamp(firstRead.at)}
        </>
      )}
      {state === 'attempted' && formatTimestamp(lastUsedAt)}
    </p>
  );
}

const SITES_FIND = <span className="mono">sites_find</span>;

/**
 * An undefined state means that no token is tracked, and the words then depend on whether there is
 * one to choose. The default is reached by 'offline', since revoked tokens were filtered out
 * before.
 */
function hint(state: ReadState | undefined, hasChoices: boolean, domain: string | undefined): ReactNode {
  switch (state) {
    case undefined:
      return hasChoices ? (
        'Choose the profile you configured, or create a separate token for this client.'
      ) : (
        <>Create a token, then ask your agent to run {SITES_FIND} to verify its first read.</>
      );
    case 'unused':
      return (
        <>Restart the client and send the first prompt. A successful {SITES_FIND} call will appear here.</>
      );
    case 'attempted':
      return (
        <>
          This profile called a tool but hasn’t completed a read. Check Activity for errors and retry{' '}
          {SITES_FIND}.
        </>
      );
    // Without a domain the copy button is left out too, so the step only points to Portfolio.
    case 'verified':
      return domain ? (
        <>
          Ask your agent to investigate Google clicks for <b className="strong">{domain}</b>. Change the site
          below.
        </>
      ) : (
        'Add a site in Portfolio to investigate its Google clicks.'
      );
    // Comes from a firstRead that is undefined, not null, on a token without a last use: null says
    // that there was no read, undefined that nothing is known of one.
    case 'unknown':
      return 'Restart the background service with the latest version to see this profile’s history.';
    default:
      return 'Reconnect the background service to check this profile.';
  }
}
