/*
 * Loads the record of shipped data and software and lists it with its licence texts. The record
 * comes from a module made at build time and is imported when the card mounts, so the card passes
 * from loading to either the list or an error. NoticeList gets the whole record as props and draws
 * the data sets openly, with runtime parts and packages folded away. LicenceText prints the files
 * for both of those.
 */
import { Scale } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Disclosure } from '../../../components/pieces/disclosure.tsx';
import { Section } from '../../../components/pieces/section.tsx';
import styles from './about-group.module.css';
import { LicenceText } from './licence-text.tsx';
import type { Notices, ShippedPackage } from './notices-record.ts';

/** Whose data and software is shipped, and under which terms. */
export function LicencesCard() {
  // At most one of these two states is set, since a single import either succeeds or fails. Both
  // null means it is still loading.
  const [notices, setNotices] = useState<Notices | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  useEffect(() => {
    // The second argument handles only a failed import. A later mount gets the module from the
    // module cache, so a successful load isn't repeated.
    import('virtual:third-party-notices').then(
      (loaded) => setNotices(loaded.default),
      (error: Error) => setFailure(error.message),
    );
  }, []);
  // This also says 'Loading…' after a failure, which is why the note is hidden once there is one.
  const note = notices ? `${notices.packages.length} open-source packages` : 'Loading…';
  return (
    <Section
      level={3}
      title={
        <span className={styles.licences}>
          <Scale />
          Licences and attribution
        </span>
      }
      note={!failure && <span className="small">{note}</span>}
    >
      {failure && <p>Could not load the notices: {failure}</p>}
      {notices && <NoticeList {...notices} />}
    </Section>
  );
}

function NoticeList({ product, version, data, runtime, engine, packages }: Notices) {
  // Titles and part names serve as keys here, so each must be unique within its list.
  return (
    <div className={styles.notices}>
      <p className="muted prose">
        {product} {version} ships the data and software below. This list is generated when the app is built;
        the installed app keeps the same text in <span className="mono">THIRD_PARTY_NOTICES.md</span> in its
        resources folder.
      </p>
      {data.map(({ title, license, licenseUrl, markdown }) => (
        <section key={title}>
          <h4 className="strong">{title}</h4>
          <p className="mono muted">
            Licence: {license} · {licenseUrl}
          </p>
          <pre>{markdown}</pre>
        </section>
      ))}
      {runtime.map((part) => (
        <Disclosure
          key={part.name}
          summary={`${part.name} ${part.version} (${part.license ?? 'no licence declared'})`}
        >
          <LicenceText pkg={part} />
        </Disclosure>
      ))}
      <p className="muted prose">{engine}</p>
      <Disclosure summary={`Open-source packages (${packages.length})`}>
        <ul>
          {packages.map((pkg) => (
            <li key={headingOf(pkg)}>
              <Disclosure summary={<span className="mono">{headingOf(pkg)}</span>}>
                <LicenceText pkg={pkg} />
              </Disclosure>
            </li>
          ))}
        </ul>
      </Disclosure>
    </div>
  );
}

/**
 * Used both as the visible heading and as the list key. Two versions of one package stay apart, as
 * in 'example 1.2.0 · MIT' and 'example 2.0.0 · MIT', but an identical name, version and licence
 * would clash.
 */
function headingOf({ name, version, license }: ShippedPackage): string {
  return `${name} ${version} · ${license ?? 'no licence declared'}`;
}
