/*
 * Checks what a draft becomes when it is saved: which fields are left out, and which site the note
 * is put under.
 */
import { expect, test } from 'vitest';
import { draftOf, NEW_NOTE, savedDraft } from './note-draft.ts';

test('a new note without a day leaves that to the service, and says whom it is for', () => {
  expect(savedDraft({ ...NEW_NOTE, text: ' Phones down ' }, 'acme')).toEqual({
    siteUid: 'acme',
    text: 'Phones down',
    clientVisible: false,
  });
});

test('a note on every site moves to this one when that is unticked, and keeps a day that was cleared', () => {
  const saved = {
    ...{ id: 7, siteUid: null, date: '2026-11-05', text: 'Core update', clientVisible: true },
    ...{ createdBy: 'owner', createdAt: '2026-11-05T01:00:00Z', updatedAt: '2026-11-05T01:00:00Z' },
  };
  // toEqual overlooks a key that is undefined but not one that holds an empty string, so a cleared
  // day has to be left out.
  expect(savedDraft({ ...draftOf(saved), date: '', isOnEverySite: false }, 'acme')).toEqual({
    id: 7,
    siteUid: 'acme',
    text: 'Core update',
    clientVisible: true,
  });
  expect(savedDraft(draftOf(saved), 'acme')).toMatchObject({ siteUid: null, date: '2026-11-05' });
});
