import { wholePath } from '#engine/storage/whole-path.ts';
import { backupPath, existingBackup } from '../backup/backup-path.ts';
import { saveSchedule, scheduleStatus } from '../backup/backup-schedule.ts';
import { handOver, newPassphrase } from '../backup/passphrases.ts';
import { actorOf } from '../caller.ts';
import { wholeAnswer } from '../jobs/whole-answers.ts';
import type { Handlers } from '../server/handler.ts';

export const backupHandlers = {
  'backup.export': async ({ outputPath, passphrase, async }, service, caller) => {
    const archivePath = backupPath(outputPath, service.stores);
    const payload = { archivePath, passphraseId: handOver(newPassphrase(passphrase)) };
    const started = service.jobs.start('backup_export', { payload, actor: actorOf(caller) });
    return wholeAnswer(service, started, async);
  },
  'backup.verify': async ({ archivePath, passphrase, async }, service, caller) => {
    const payload = { archivePath: existingBackup(archivePath), passphraseId: handOver(passphrase) };
    const started = service.jobs.start('backup_verify', { payload, actor: actorOf(caller) });
    return wholeAnswer(service, started, async);
  },
  'backup.restore': async ({ archivePath, passphrase, targetDataDir, async }, service, caller) => {
    const payload = {
      archivePath: existingBackup(archivePath),
      targetDir: targetDataDir ? wholePath(targetDataDir, 'targetDataDir') : null,
      passphraseId: handOver(passphrase),
    };
    const started = service.jobs.start('backup_restore', { payload, actor: actorOf(caller) });
    return wholeAnswer(service, started, async);
  },
  'backup.schedule': (_input, service) => scheduleStatus(service),
  'backup.saveSchedule': (input, service) => saveSchedule(service, input),
} satisfies Partial<Handlers>;
