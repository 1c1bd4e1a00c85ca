import { resolve } from 'node:path';
import { DisplayMissingError } from '../browser/browser.ts';
import type { ShellSettings } from '../settings.ts';
import type { ShellWindow } from '../window/shell-window.ts';
import {
  type DialogTool,
  type FileRequest,
  type FolderRequest,
  kdialog,
  type Message,
  osascript,
  type PlaceRequest,
  powershell,
  type Question,
  type ToolCall,
  zenity,
} from './dialog-tools.ts';
import { askInWindow } from './message-window.ts';
import { pickFileInWindow } from './pick-file-in-window.ts';
import { runTool, type ToolResult } from './run-tool.ts';

export class DialogMissingError extends Error {
  override name = 'DialogMissingError';
}

/** Asks for a folder, which may be made in the dialog. Null when the person cancels. */
export async function chooseFolder({ title, folder }: FolderRequest): Promise<string | null> {
  const result = await show((tool) => tool.folder({ title, folder: folder && resolve(folder) }));
  if (result) return chosenPath(result);
  throw new DialogMissingError(
    'Choosing a folder needs the program zenity or kdialog. Install one of them, or type the path.',
  );
}

/** Asks for one file. Null when the person cancels. */
export async function chooseFile(request: FileRequest, window?: ShellWindow): Promise<string | null> {
  const result = await show((tool) => tool.file(request));
  if (result) return chosenPath(result);
  if (window) return pickFileInWindow(window, request);
  throw new DialogMissingError('Choosing a file needs the program zenity or kdialog. Install one of them.');
}

/** Asks where to save a file, and whether to replace one that is there. Null when the person cancels. */
export async function choosePlace(request: PlaceRequest): Promise<string | null> {
  const result = await show((tool) => tool.place(request));
  if (result) return chosenPath(result);
  throw new DialogMissingError('Saving a file needs the program zenity or kdialog. Install one of them.');
}

/** True only when the person pressed the accepting button. */
export async function askQuestion(settings: ShellSettings, question: Question): Promise<boolean> {
  const result = await show((tool) => tool.question?.(question));
  return result ? isYes(result) : askInWindow(settings, question);
}

/** Tells of a failure, and waits until the person has read it. */
export async function showNotice(settings: ShellSettings, message: Message): Promise<void> {
  const result = await show((tool) => tool.notice(message));
  if (!result) await askInWindow(settings, message);
}

/** The result of the first tool that this computer has, or null. */
async function show(callOf: (tool: DialogTool) => ToolCall | undefined): Promise<ToolResult | null> {
  for (const tool of tools()) {
    const call = callOf(tool);
    const result = call && (await runTool(call.command, call.args, { env: call.env ?? {} }));
    if (result) return result;
  }
  return null;
}

function tools(): DialogTool[] {
  if (process.platform === 'darwin') return [osascript];
  if (process.platform === 'win32') return [powershell];
  const onKde = process.env.XDG_CURRENT_DESKTOP?.includes('KDE');
  return onKde ? [kdialog, zenity] : [zenity, kdialog];
}

function chosenPath(result: ToolResult): string | null {
  return isYes(result) ? result.output.replace(/\r?\n$/, '') : null;
}

function isYes({ code, errors }: ToolResult): boolean {
  if (code === 0) return true;
  if (/cannot open display|could not connect to display/i.test(errors))
    throw new DisplayMissingError('There is no screen to show a dialog on.');
  const isCancelled = code === 1 && (process.platform !== 'darwin' || errors.includes('-128'));
  if (isCancelled) return false;
  throw new Error(`The dialog could not be shown. ${errors.trim()}`.trim());
}
