import {
  Archive,
  Bell,
  Blocks,
  CircleDollarSign,
  FileCheck,
  FileOutput,
  FileText,
  GitBranch,
  Globe,
  KeyRound,
  ListChecks,
  type LucideIcon,
  MessagesSquare,
  Palette,
  Terminal,
} from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { plural } from '../../components/format/figures.ts';
import { SearchField } from '../../components/pieces/search-field.tsx';
import { SelectField } from '../../components/pieces/select-field.tsx';
import { tip } from '../../components/pieces/tip.ts';
import styles from './group-navigation.module.css';
import { type SettingsGroupId, searchSettingsGroups, settingsGroupInfo } from './groups.ts';

const SCOPE_TITLES = { site: 'This site', workspace: 'All sites' };

const GROUP_ICONS: Readonly<Record<SettingsGroupId, LucideIcon>> = {
  profile: Globe,
  enquiries: MessagesSquare,
  facts: FileCheck,
  releases: GitBranch,
  site_agents: Blocks,
  site_data: FileOutput,
  connections: KeyRound,
  spend: CircleDollarSign,
  alerts: Bell,
  publishing: FileText,
  agents: Terminal,
  data: Archive,
  jobs: ListChecks,
  about: Palette,
};

interface GroupNavigationProps {
  group: SettingsGroupId;
  onSelectGroup: (group: SettingsGroupId) => void;
}

/** The groups that have what is searched for. The one that is shown stays, found or not. */
export function GroupNavigation({ group, onSelectGroup }: GroupNavigationProps) {
  const [search, setSearch] = useState('');
  const words = search.trim();
  const found = searchSettingsGroups(words).map(settingsGroupInfo);
  const isFound = found.some(({ id }) => id === group);

  function openFirst(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (found[0]) onSelectGroup(found[0].id);
  }
  return (
    <nav className={styles.navigation} aria-label="All settings" data-offline-ok="">
      <SearchField label="Find a setting" value={search} onChange={setSearch} onKeyDown={openFirst} />
      {found.length > 0 && (
        <div className={styles.compact}>
          <SelectField<SettingsGroupId | ''>
            layout="bare"
            label="Settings group"
            value={isFound ? group : ''}
            options={[
              { value: '', label: 'Choose a group', disabled: true },
              ...found.map(({ id, title, scope }) => ({
                value: id,
                label: title,
                group: SCOPE_TITLES[scope],
              })),
            ]}
            onChange={(id) => id && onSelectGroup(id)}
          />
        </div>
      )}
      <p role="status" className={styles.found}>
        {words &&
          (found.length ? `${plural(found.length, 'group')} found` : `No setting matches “${words}”.`)}
      </p>
      {[...Map.groupBy(found, ({ scope }) => scope)].map(([scope, groups]) => (
        <section key={scope} className={styles.scope} data-tips="beside">
          <h2>{SCOPE_TITLES[scope]}</h2>
          <ul>
            {groups.map(({ id, title, description }) => {
              const Icon = GROUP_ICONS[id];
              return (
                <li key={id}>
                  <button
                    type="button"
                    aria-current={id === group ? 'page' : undefined}
                    {...tip(description)}
                    onClick={() => onSelectGroup(id)}
                  >
                    <Icon />
                    <span className="clip">{title}</span>
                  </button>
                </li>
              );
            })}
          </ul>
        </section>
      ))}
    </nav>
  );
}
