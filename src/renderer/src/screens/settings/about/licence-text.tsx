/*
 * Renders a package's licence files in their recorded order, or a sentence naming its declared
 * licence when it has none.
 */
import type { ShippedPackage } from './notices-record.ts';

export function LicenceText({ pkg }: { pkg: ShippedPackage }) {
  if (pkg.files.length === 0) {
    return (
      <p className="muted">This package ships no licence file; it declares {pkg.license ?? 'no licence'}.</p>
    );
  }
  return pkg.files.map(({ file, text }) => (
    <section key={file}>
      <p className="mono muted">{file}</p>
      <pre>{text}</pre>
    </section>
  ));
}
