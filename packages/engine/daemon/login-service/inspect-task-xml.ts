import { GENERATED_SERVICE_MARKER } from './service-manager.ts';
import { xmlEscape } from './xml-escape.ts';

/** Only such a task is ours to replace or delete. */
export function isGeneratedTask(xml: string): boolean {
  return xml.includes(GENERATED_SERVICE_MARKER);
}

/** Whether the task itself is switched off, whatever the parts of its settings say. */
export function taskXmlDisabled(xml: string): boolean {
  const settings = /<Settings>(.*?)<\/Settings>/s.exec(xml)?.[1] ?? '';
  const own = settings.replace(/<(IdleSettings|RestartOnFailure|NetworkSettings)>.*?<\/\1>/gs, '');
  return /<Enabled>\s*false\s*<\/Enabled>/i.test(own);
}

export type TaskOwner = 'this user' | 'another user' | 'unknown';

/** Whose task it is that an earlier version made under a name all users shared. "another user" stands for any stranger. */
export function legacyTaskOwner(xml: string, account: string): TaskOwner {
  if (!isGeneratedTask(xml)) return 'another user';
  const users = Array.from(xml.matchAll(/<UserId>(.*?)<\/UserId>/gs), ([, user]) =>
    user!.trim().toLowerCase(),
  );
  // Windows turns the account a task runs as into a number, but leaves the one whose sign-in starts it.
  const names = users.filter((user) => !/^s-1-[\d-]+$/.test(user));
  if (names.length === 0) return 'unknown';
  const own = xmlEscape(account).toLowerCase();
  return names.every((name) => name === own) ? 'this user' : 'another user';
}
