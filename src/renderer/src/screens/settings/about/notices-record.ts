/** Whose data and software the application ships, and under which licences. Collected when the window is built. */
export interface Notices {
  product: string;
  version: string;
  data: Dataset[];
  /** What the application runs on */
  runtime: ShippedPackage[];
  /** Where the notices of what draws the window stand */
  engine: string;
  packages: ShippedPackage[];
}

export interface Dataset {
  title: string;
  license: string;
  licenseUrl: string;
  /** Who is to be named, and what was changed */
  markdown: string;
}

export interface ShippedPackage {
  name: string;
  version: string;
  /** Null when it declares none. */
  license: string | null;
  files: { file: string; text: string }[];
}
