/*
 * Trims what was typed, keeps the properties that changed and that the account's list was read
 * without finding, and asks about them in a single question. With none left it answers true and no
 * dialog opens. Otherwise the result is the owner's answer.
 */
import { Fragment } from 'react';
import type { Confirm } from '../pieces/use-confirm.tsx';
import {
  type GoogleProperties,
  type GooglePropertyKind,
  isMeasurementId,
  PROPERTY_KINDS,
  propertyVisibility,
} from './google-property-lists.ts';

interface PropertyToSave {
  kind: GooglePropertyKind;
  /** As typed */
  value: string;
  /** What is stored now; empty for a new site */
  saved: string;
}

/** Asks once before properties are saved that the account can't read. False: the owner goes back to the form. */
export async function confirmUnseenProperties(
  confirm: Confirm,
  google: GoogleProperties,
  properties: readonly PropertyToSave[],
): Promise<boolean> {
  // Only a definite false counts. Null, for an empty box or a list that is missing, raises no
  // question. Trimming comes before the comparison, so " sc-domain:a.com " over a stored
  // "sc-domain:a.com" is no change.
  const unseen = properties
    .map(({ value, ...property }) => ({ ...property, value: value.trim() }))
    .filter(({ kind, value, saved }) => value !== saved && propertyVisibility(kind, value, google) === false);
  // The second one only decides the wording of the title; the body names them all.
  const [first, second] = unseen;
  if (!first) return true;
  // No access makes a measurement ID such as "G-AB12" readable, so another remedy is named.
  const needed = unseen.some(({ kind, value }) => isMeasurementId(kind, value))
    ? 'it is replaced with the property ID, which is a number'
    : 'that account is given access in Google';
  return confirm({
    tone: 'caution',
    title: second
      ? 'Save properties the account cannot see?'
      : `Save a ${PROPERTY_KINDS[first.kind].one} the account cannot see?`,
    body: (
      <>
        The signed-in Google account{google.lists?.account && ` (${google.lists.account})`} cannot see{' '}
        {unseen.map(({ kind, value }, index) => (
          <Fragment key={kind}>
            {index > 0 && ' or '}the {PROPERTY_KINDS[kind].one} <span className="mono">{value}</span>
          </Fragment>
        ))}
        . It is saved as typed, and collecting its data fails until {needed}.
      </>
    ),
    confirmLabel: 'Save anyway',
    cancelLabel: 'Go back',
  });
}
