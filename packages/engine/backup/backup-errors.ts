/*
 * Defines the two refusals of a backup that can't be opened; both carry the code 'invalid_input',
 * so callers tell them apart by class or by details.reason.
 */
import { AppError, type ErrorDetails } from '#shared/errors/app-error.ts';

export class BackupPassphraseError extends AppError {
  override readonly name = 'BackupPassphraseError';

  constructor(message = 'The passphrase does not open this backup.') {
    super(
      'invalid_input',
      message,
      { reason: 'wrong_passphrase' },
      'Check the passphrase and try again. Without the passphrase used when the backup was made, the backup cannot be opened.',
    );
  }
}

export class BackupDamagedError extends AppError {
  override readonly name = 'BackupDamagedError';

  /**
   * A `reason` in details replaces 'backup_damaged', since details are spread last.
   */
  constructor(message: string, details: ErrorDetails = {}) {
    super(
      'invalid_input',
      message,
      { reason: 'backup_damaged', ...details },
      'This backup file is damaged or was changed after it was written. Use another backup.',
    );
  }
}
