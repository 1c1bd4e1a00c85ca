/** What the owner has at hand about a site's monthly reports. */
export interface ReportDesk {
  /** "2026-11"; null for the last full month */
  month: string | null;
  /** As it is being written; null while it is as saved */
  note: { month: string; text: string } | null;
  /** What is being done */
  running: ReportAct | null;
  lastExport: HtmlExport | null;
  monthExport: MonthExport | null;
  /** Where to publish; empty while none is chosen */
  targetId: string;
  publishCheck: PublishCheck | null;
}

export type ReportAct = 'export' | 'pdf' | 'batch' | 'note' | 'check' | 'publish';

export interface HtmlExport {
  exportId: string;
  htmlPath: string;
  /** Null until one is printed */
  pdfPath: string | null;
  month: string;
  /** The revision of the branding when the export began */
  revision: string;
  /** The digest of the HTML file */
  sha256: string | null;
}

/** One month's reports of every client. What the service didn't tell is null. */
export interface MonthExport {
  folder: string;
  exported: number | null;
  skipped: number | null;
  skippedSites: { name: string; detail: string }[];
}

/** A file and a place for it that the service has found fit to be published. */
export interface PublishCheck {
  exportId: string;
  targetId: string;
  detail: string;
  warnings: string[];
}

export const EMPTY_DESK: ReportDesk = {
  month: null,
  note: null,
  running: null,
  lastExport: null,
  monthExport: null,
  targetId: '',
  publishCheck: null,
};
