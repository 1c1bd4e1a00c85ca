import { Fragment } from 'react';
import { tip } from '../../../../components/pieces/tip.ts';
import styles from './entry-rows.module.css';

interface PageAddressProps {
  url: string;
  /** The address as far as it has to be told here */
  label: string;
}

/** A page in a narrow column: rather broken after a slash than within a word. */
export function PageAddress({ url, label }: PageAddressProps) {
  return (
    <span className={styles.place} {...tip(url)}>
      {label.split(/(?<=\/)/).map((part, place) => (
        <Fragment key={place}>
          <wbr />
          {part}
        </Fragment>
      ))}
    </span>
  );
}
