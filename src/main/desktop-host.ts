import type { PdfPrinter } from '#engine/reports/window-pdf-printer.ts';
import { AppError } from '#shared/errors/app-error.ts';
import { copyText } from '#shell/system/copy-text.ts';
import { chooseFile, chooseFolder } from '#shell/system/dialogs.ts';
import { openAddress, openPath, showItemInFolder } from '#shell/system/open-with-system.ts';
import type { ShellWindow } from '#shell/window/shell-window.ts';
import packageJson from '../../package.json' with { type: 'json' };
import type { AppHandlerHost } from './handlers/app-handlers.ts';
import type { PreviewWindowManager } from './previews/preview-window-manager.ts';
import type { SetupHost } from './setup/setup-host.ts';

/** What the handlers ask of the desktop, done by the shell. */
export function desktopHost(
  mainWindow: () => ShellWindow | null,
  takeOpenLink: () => string | null,
  setup: SetupHost,
  previews: PreviewWindowManager,
  printPdf: PdfPrinter,
): AppHandlerHost {
  return {
    appVersion: packageJson.version,
    openExternal: async (url) => {
      const problem = await openAddress(url);
      if (problem) throw new AppError('provider_unavailable', problem);
    },
    openPath,
    showItemInFolder,
    copyText: (text) => copyText(text, mainWindow()),
    takeOpenLink,
    setup,
    previews,
    printPdf,
    chooseDirectory: (title = 'Choose folder', folder) => shown(chooseFolder({ title, folder })),
    chooseFile: (title = 'Choose file', extensions) =>
      shown(chooseFile({ title, extensions }, mainWindow() ?? undefined)),
  };
}

/** A dialog that can't be shown says why in words for people. */
async function shown<Choice>(dialog: Promise<Choice>): Promise<Choice> {
  try {
    return await dialog;
  } catch (error) {
    throw new AppError('provider_unavailable', (error as Error).message);
  }
}
