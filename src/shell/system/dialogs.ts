import { resolve } from 'node:path';
import { DisplayMissingError } from '#engine/browser/browser.ts';
import type { ShellSettings } from '../settings.ts';
import type { ShellWindow } from '../window/shell-window.ts';
import {
  type DialogTool,
  type FileRequest,
  type FolderRequest,
  kdialog,
  type Message,
  osascript,
  powershell,
  type Question,
  type ToolCall,
  zenity,
} from './dialog-tools.ts';
import { askInWindow } from './message-window.ts';
import { pickFileInWindow } from './pick-file-in-window.ts';
import { runTool, type ToolResult } from './run-tool.ts';

/** Asks for a folder, which may be made in the dialog. Null when the person cancels. */
export async function chooseFolder({ title, folder }: FolderRequest): Promise<string | null> {
  const answer = await show((tool) => tool.folder({ title, folder: folder && resolve(folder) }));
  if (answer) return answer.path;
  throw new Error(
    'Choosing a folder needs the program zenity or kdialog. Install one of them, or type the path.',
  );
}

/** Asks for one file. Null when the person cancels. */
export async function chooseFile(request: FileRequest, window?: ShellWindow): Promise<string | null> {
  const answer = await show((tool) => tool.file(request));
  if (answer) return answer.path;
  if (window) return pickFileInWindow(window, request);
  throw new Error('Choosing a file needs the program zenity or kdialog. Install one of them.');
}

/** True only when the person pressed the accepting button. The question goes with the signal, and then fails. */
export async function askQuestion(
  settings: ShellSettings,
  question: Question,
  signal?: AbortSignal,
): Promise<boolean> {
  const answer = await show((tool) => tool.question?.(question), signal);
  return answer ? answer.isYes : askInWindow(settings, question);
}

/** Tells of a failure, and waits until the person has read it. */
export async function showNotice(settings: ShellSettings, message: Message): Promise<void> {
  const answer = await show((tool) => tool.notice(message));
  if (!answer) await askInWindow(settings, message);
}

interface Answer {
  isYes: boolean;
  path: string | null;
}

/** Asks with the first tool that this computer has. Null when it has none. */
async function show(
  callOf: (tool: DialogTool) => ToolCall | undefined,
  signal?: AbortSignal,
): Promise<Answer | null> {
  for (const tool of tools()) {
    const call = callOf(tool);
    const result = call && (await runTool(call.command, call.args, { env: call.env ?? {}, signal }));
    if (!result) continue;
    requireAnswer(result);
    const isYes = result.code === (call.yes ?? 0);
    return { isYes, path: isYes ? result.output.replace(/\r?\n$/, '') : null };
  }
  return null;
}

function tools(): DialogTool[] {
  if (process.platform === 'darwin') return [osascript];
  if (process.platform === 'win32') return [powershell];
  const onKde = process.env.XDG_CURRENT_DESKTOP?.includes('KDE');
  return onKde ? [kdialog, zenity] : [zenity, kdialog];
}

/** A tool that could not show its dialog often ends as if the person had said no. */
function requireAnswer({ code, errors }: ToolResult): void {
  if (/cannot open display|could not connect to display/i.test(errors))
    throw new DisplayMissingError('There is no screen to show a dialog on.');
  const isCancelled = process.platform === 'darwin' ? errors.includes('-128') : code === 1 || code === 2;
  if (code !== 0 && !isCancelled) throw new Error(`The dialog could not be shown. ${errors.trim()}`.trim());
}
