import { invoke } from '../../bridge/invoke.ts';

/** Null when the dialog was closed without a choice. */
export async function chooseFolder(title: string): Promise<string | null> {
  return (await invoke('app.chooseDirectory', { title })).path;
}

export async function chooseFile(title: string, extensions: string[]): Promise<string | null> {
  return (await invoke('app.chooseFile', { title, extensions })).path;
}
