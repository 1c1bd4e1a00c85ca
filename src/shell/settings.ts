/** What every part of the shell is told about the application it serves. */
export interface ShellSettings {
  /** The application's name, as people read it. */
  name: string;
  /** A folder of the application's own, for what its windows remember. */
  folder: string;
  /** The browser program to use, instead of the first one found. */
  browser?: string | undefined;
  /** Runs windows without showing them, for tests. */
  hidden?: boolean | undefined;
}
