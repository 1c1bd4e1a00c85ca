/*
 * Shows, folded away, which link destinations a page lost and gained. Each kind has a list of
 * paths and a separate count, and the count is what decides: a kind with none is left out, and
 * whatever the list falls short of it is told as a number.
 */
import { Minus, Plus } from 'lucide-react';
import type { PageChange } from '#shared/history/page-changes.ts';
import { plural } from '../../../../components/format/figures.ts';
import { Disclosure } from '../../../../components/pieces/disclosure.tsx';
import styles from './page-changes.module.css';

/** Where the links lead that came and went. */
export function LinkEvidence({ links }: { links: NonNullable<PageChange['links']> }) {
  const { removed, removedCount, added, addedCount } = links;
  // With a count of 12 and 10 paths listed, the line beneath speaks of the 2 others. The paths
  // serve as keys, so each should occur once in its list.
  const kinds = [
    { word: 'removed', title: 'Removed', Icon: Minus, paths: removed, count: removedCount },
    { word: 'added', title: 'Added', Icon: Plus, paths: added, count: addedCount },
  ];
  return (
    <Disclosure className="small" summary="Changed link destinations">
      <div className={styles.links}>
        {kinds
          .filter(({ count }) => count > 0)
          .map(({ word, title, Icon, paths, count }) => (
            <div key={word}>
              <h4 className="strong">{title}</h4>
              <ul>
                {paths.map((path) => (
                  <li key={path}>
                    <Icon />
                    <bdi>{path}</bdi>
                  </li>
                ))}
              </ul>
              {count > paths.length && (
                <p className="muted">{plural(count - paths.length, `more ${word} destination`)}</p>
              )}
            </div>
          ))}
      </div>
    </Disclosure>
  );
}
