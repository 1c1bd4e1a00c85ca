/*
 * Lays out the settings screen on which a coding agent is connected to the local MCP server in
 * three steps, with checks, tool calls, profiles, prompts and playbooks around them. One server
 * reading and one probe are taken here and handed down, so that the parts work from the same
 * address, tokens and doubt. The chosen client, the newly issued token and the tracked token of
 * each client are kept here too, because one step changes what the next one shows. Issuing a token
 * stores it and tracks it under the current client, and steps 1 and 3 are disabled until it is
 * dismissed.
 */
import { type ReactNode, useRef, useState } from 'react';
import { useAct } from '../../../acts/use-act.ts';
import { useCall } from '../../../bridge/use-call.ts';
import { focusableIn } from '../../../components/keyboard/use-focus-trap.ts';
import { useKeptFocus } from '../../../components/keyboard/use-kept-focus.ts';
import { Section } from '../../../components/pieces/section.tsx';
import { StatusBadge } from '../../../components/pieces/status-badge.tsx';
import { useUsualHeight } from '../../../components/pieces/use-usual-height.ts';
import { usePortfolio } from '../../../components/site/use-portfolio.ts';
import type { GroupProps } from '../group-components.ts';
import { UnreadableNotices } from '../unreadable-notices.tsx';
import { AgentProfiles } from './agent-profiles.tsx';
import { suggestedLabel } from './agent-words.ts';
import styles from './agents-group.module.css';
import { ClientSetup } from './client-setup.tsx';
import { CopiedTexts } from './copy-text.tsx';
import { Endpoint } from './endpoint.tsx';
import { FirstRead } from './first-read.tsx';
import { PlaybooksCard } from './playbooks-card.tsx';
import { PromptCard } from './prompt-card.tsx';
import { examplePrompt, siteIdentifier } from './prompts.ts';
import { QuickChecks } from './quick-checks.tsx';
import { type IssuedToken, TokenForm } from './token-form.tsx';
import { ToolCalls } from './tool-calls.tsx';
import { useAgentServer } from './use-agent-server.ts';
import { useProbe } from './use-probe.ts';

const FIRST_CLIENT = 't3-code';

/** Connects coding agents in three steps, and shows what they do. */
export function AgentsGroup({ siteUid }: GroupProps) {
  const server = useAgentServer();
  const probe = useProbe(server);
  const playbooks = useCall('playbooks.list', {});
  const sites = usePortfolio().data?.rows ?? [];
  // The prop only gives the first value: useState ignores a later siteUid, so from then on the
  // site changes through onSelectSite alone.
  const [promptSite, setPromptSite] = useState(siteUid);
  const [chosenClient, setChosenClient] = useState(FIRST_CLIENT);
  /** The token whose first read is waited for, by client */
  const [tracked, setTracked] = useState<Readonly<Record<string, string>>>({});
  // Not null while a new token is shown. The client choice is disabled for that time, because
  // another client would change the key of TokenForm and look up another tracked token. Revoking
  // this very token under the profiles clears it as well.
  const [issued, setIssued] = useState<IssuedToken | null>(null);
  const creating = useAct('Could not create MCP bearer token.', { on: 'new agent token' });

  // Falls back to the first row when the chosen uid is not in the list, and is undefined while the
  // portfolio has no rows.
  const site = sites.find(({ site_uid }) => site_uid === promptSite) ?? sites[0];
  const { snippets, tokens, unavailable } = server;
  const clients = snippets.data?.clients ?? [];
  const client = clients.find(({ id }) => id === chosenClient) ?? clients[0];
  // Before the snippets arrive there is no client, and the chosen id stands in, so that `tracked`
  // has a key from the start. Should the list begin with 'codex' and lack 't3-code', both client
  // and clientId fall to codex.
  const clientId = client?.id ?? chosenClient;
  // An error counts as an answer too, so a failed snippet read does not leave this false.
  const isRead = (snippets.data ?? snippets.error) !== undefined && !server.isReading;
  const steps = useUsualHeight('agent steps', 201, isRead);
  const desk = useUsualHeight('agent desk', 265, isRead);
  // Written under the client of the current render, with the other entries kept: going back to an
  // earlier client finds its token again.
  const track = (tokenId: string) => setTracked((before) => ({ ...before, [clientId]: tokenId }));
  return (
    <CopiedTexts>
      <UnreadableNotices
        items={[
          { what: 'the MCP tokens', query: server.query },
          { what: 'the MCP client snippets', query: snippets },
          { what: 'the playbooks', query: playbooks },
        ]}
      />
      <Section level={3} title="MCP Command Centre" note={<StatusBadge {...serverBadge(server, probe)} />}>
        <Endpoint server={server} probe={probe} />
        <div className={styles.steps} {...steps}>
          <Step number={1} title="Client setup">
            <ClientSetup
              server={server}
              client={client}
              isProven={probe.canCopy}
              disabled={creating.isBusy || issued !== null}
              onChoose={setChosenClient}
            />
          </Step>
          <Step number={2} title="Token label and access">
            <TokenForm
              // Another client, and the next token, begin afresh.
              key={`${clientId} ${issued?.id}`}
              act={creating}
              suggested={client ? suggestedLabel(client.label, tokens) : ''}
              issued={issued}
              unavailable={unavailable}
              isTracking={tokens.some(({ id, revokedAt }) => id === tracked[clientId] && !revokedAt)}
              onIssued={(token) => {
                // The new id changes the key of TokenForm, which mounts again with `issued` set.
                // The act is held in this component for that reason, and outlives the form.
                setIssued(token);
                track(token.id);
              }}
              onDone={() => setIssued(null)}
            />
          </Step>
          <Step number={3} title="First read">
            <FirstRead
              server={server}
              trackedId={tracked[clientId]}
              disabled={issued !== null}
              domain={site?.domain}
              investigation={examplePrompt('investigate_search', siteIdentifier(site))}
              onTrack={track}
            />
          </Step>
        </div>
        <div className={styles.desk} data-offline-ok="" {...desk}>
          <QuickChecks site={site} unavailable={unavailable} onSelectSite={setPromptSite} />
          <ToolCalls
            tokens={tokens}
            onRefresh={() => {
              probe.forget();
              server.refresh();
            }}
          />
        </div>
      </Section>
      <AgentProfiles server={server} onRevoked={(id) => issued?.id === id && setIssued(null)} />
      <PromptCard site={site} onSelectSite={setPromptSite} />
      <PlaybooksCard list={playbooks} />
    </CopiedTexts>
  );
}

/**
 * Doubt goes before a running test, and both go before the server's own label. In the last case
 * 'pass' needs an address and an available service: an address that is still known while the
 * service is unavailable gives 'warn', and no address with an available service gives 'neutral'.
 */
function serverBadge(
  { label, address, unavailable }: ReturnType<typeof useAgentServer>,
  { isDoubtful, isTesting }: ReturnType<typeof useProbe>,
) {
  if (isDoubtful) return { tone: 'warn', label: 'MCP not verified' } as const;
  if (isTesting) return { tone: 'neutral', label: 'Checking MCP…' } as const;
  return { tone: unavailable ? 'warn' : address ? 'pass' : 'neutral', label } as const;
}

/**
 * Step 2 alone goes without data-offline-ok, since React leaves out an attribute that is undefined
 * but writes one that is an empty string. The ref is read inside the callback because it is still
 * null during the first render.
 */
function Step({ number, title, children }: { number: number; title: string; children: ReactNode }) {
  const section = useRef<HTMLElement>(null);
  // From the form to the token that it made, and back.
  const keptFocus = useKeptFocus(() => section.current && focusableIn(section.current)[0]);
  return (
    <section ref={section} data-offline-ok={number === 2 ? undefined : ''} {...keptFocus}>
      <h4 className="strong">
        <span className={styles.node}>{number}</span>
        {title}
      </h4>
      {children}
    </section>
  );
}
