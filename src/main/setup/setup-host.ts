import { join } from 'node:path';
import type { SetupProgress } from '#bridge/calls/setup-calls.ts';
import {
  type OfferAnswer,
  readOfferAnswer,
  SERVICE_PREFS_FILENAME,
  writeOfferAnswer,
} from '#engine/daemon/login-service/offer-answer.ts';
import type { ServiceManager } from '#engine/daemon/login-service/service-manager.ts';
import type { Optional } from '#shared/optional.ts';
import {
  readSetupProgressFile,
  SETUP_PREFS_FILENAME,
  writeSetupProgressFile,
} from './setup-progress-file.ts';

interface ServiceChange {
  ok: boolean;
  error: string | null;
}

/** What the setup guide and its neighbours need of the computer, besides the service. */
export interface SetupHost {
  readProgress(): SetupProgress | null;
  writeProgress(progress: SetupProgress): void;
  /** Null where no login service applies. */
  loginService(): ServiceManager | null;
  /** Whether the window may turn it on and off, and not the command line alone. */
  maySwitchService(): boolean;
  enableService(): Promise<ServiceChange>;
  /** Removes the definitions that turning it on writes, too. */
  disableService(): Promise<ServiceChange>;
  /** The installed command-line program. */
  cliPath(): string | null;
  readOfferAnswer(): OfferAnswer | null;
  writeOfferAnswer(answer: OfferAnswer): void;
}

type FileSetupOptions = Pick<
  SetupHost,
  'loginService' | 'maySwitchService' | 'enableService' | 'disableService'
> & {
  userDataDir: string;
} & Optional<{ cliPath: string | null }>;

/** Remembers in the window's own folder, which needs no service. */
export function fileSetupHost({ userDataDir, cliPath = null, ...service }: FileSetupOptions): SetupHost {
  const progressFile = join(userDataDir, SETUP_PREFS_FILENAME);
  const answerFile = join(userDataDir, SERVICE_PREFS_FILENAME);
  return {
    ...service,
    readProgress: () => readSetupProgressFile(progressFile),
    writeProgress: (progress) => writeSetupProgressFile(progressFile, progress),
    cliPath: () => cliPath,
    readOfferAnswer: () => readOfferAnswer(answerFile),
    writeOfferAnswer: (answer) => writeOfferAnswer(answerFile, answer),
  };
}
