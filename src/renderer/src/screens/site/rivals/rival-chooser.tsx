import type { KeyboardEvent } from 'react';
import { SelectField } from '../../../components/pieces/select-field.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import styles from './rival-chooser.module.css';

export interface RivalOption {
  id: string;
  domain: string;
  /** Which of its pages */
  path?: string;
  /** What was found of it, in words */
  state: string;
  /** What the list has room for besides */
  note?: string | null;
  isChanged: boolean;
  tip?: string;
}

interface RivalChooserProps {
  /** The names of the list, and of the drop-down that takes its place where there is little room. */
  labels: { list: string; dropDown: string };
  options: readonly RivalOption[];
  active: string;
  onChoose: (id: string) => void;
  /** Whether j and k move too, as in the lists around it. */
  hasLetters?: boolean;
}

/** One stop for the Tab key; the arrow keys move within. */
export function RivalChooser({ labels, options, active, onChoose, hasLetters = false }: RivalChooserProps) {
  function move(event: KeyboardEvent<HTMLDivElement>) {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const at = options.findIndex(({ id }) => id === active);
    const places: Record<string, number> = {
      ArrowDown: at + 1,
      ArrowUp: at - 1,
      Home: 0,
      End: options.length - 1,
      ...(hasLetters && { j: at + 1, k: at - 1 }),
    };
    const to = places[event.key];
    if (to === undefined) return;
    event.preventDefault();
    const next = options[to];
    if (!next || to === at) return;
    onChoose(next.id);
    event.currentTarget.querySelectorAll<HTMLElement>('[role="option"]').item(to).focus();
  }
  return (
    <div className={styles.chooser} data-offline-ok="">
      <div role="listbox" tabIndex={-1} aria-label={labels.list} className={styles.list} onKeyDown={move}>
        {options.map(({ id, domain, path, state, note, isChanged, ...option }) => (
          <button
            key={id}
            type="button"
            role="option"
            aria-selected={id === active}
            tabIndex={id === active ? 0 : -1}
            onClick={() => onChoose(id)}
            {...tip(option.tip)}
          >
            <bdi className="clip strong">{domain}</bdi>
            {path !== undefined && <span className="clip small">{path}</span>}
            <span className="small" data-changed={isChanged || undefined}>
              {state}
              {note && ` · ${note}`}
            </span>
          </button>
        ))}
      </div>
      <div className={styles.dropDown}>
        <SelectField
          label={labels.dropDown}
          layout="bare"
          options={options.map(({ id, domain, path, state }) => ({
            value: id,
            label: [path === undefined ? domain : `${domain} ${path}`, state].join(' · '),
          }))}
          value={active}
          onChange={onChoose}
        />
      </div>
    </div>
  );
}
