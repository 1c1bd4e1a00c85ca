/** What a browser needs to know of whom it is started for. */
export interface BrowserSettings {
  /** The application's name, as people read it. */
  name: string;
  /** A folder of the application's own, for its browsers' profiles. */
  folder: string;
  /** The browser program to use, instead of the first one found. */
  browser?: string | undefined;
}
