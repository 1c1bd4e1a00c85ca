import { createHash } from 'node:crypto';
import type { AlertKind } from '#shared/alert-kinds.ts';
import { appLinkTarget } from '#shared/app-links/app-link.ts';
import type { InboxTarget } from '#shared/daemon-registry/outputs/inbox.ts';

/** Beyond this a subject goes into the key as its digest: the key also travels in links, encoded twice over. */
const LONGEST_SUBJECT = 300;

export function alertKey(kind: AlertKind, siteUid: string, subject?: string): string {
  if (subject === undefined) return `${kind}:${siteUid}`;
  const encoded = encodeURIComponent(subject.toWellFormed());
  const part =
    encoded.length <= LONGEST_SUBJECT ? encoded : createHash('sha256').update(subject).digest('hex');
  return `${kind}:${siteUid}:${part}`;
}

/** The key of an alert's entry in the Inbox, under which the owner's decisions on it are stored. */
export function alertInboxKey(key: string): string {
  return `alert:${key}`;
}

/** Where the owner sees what the alert rests on. */
export function alertTarget(alertKey: string, siteUid: string): InboxTarget {
  return appLinkTarget({ kind: 'alert', siteUid, alertKey });
}
