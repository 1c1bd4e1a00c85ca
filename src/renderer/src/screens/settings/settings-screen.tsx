import { ShieldAlert } from 'lucide-react';
import { useRef, useState } from 'react';
import { NoticeBoard } from '../../acts/notice-board.tsx';
import { inWords } from '../../bridge/in-words.ts';
import { useFocusNearby } from '../../components/keyboard/use-focus-nearby.ts';
import { Answer } from '../../components/pieces/answer.tsx';
import { Banner } from '../../components/pieces/banner.tsx';
import { Columns } from '../../components/pieces/section.tsx';
import { EmptyState } from '../../components/pieces/section-state.tsx';
import { usePortfolio } from '../../components/site/use-portfolio.ts';
import { GROUP_COMPONENTS, type GroupProps } from './group-components.ts';
import { GroupNavigation } from './group-navigation.tsx';
import { isSiteGroup, type SettingsGroupId, settingsGroupInfo } from './groups.ts';
import { NoticesInView } from './notices-in-view.tsx';
import { SettingsHead } from './settings-head.tsx';
import styles from './settings-screen.module.css';
import { useAppSettings } from './use-app-settings.ts';

interface SettingsScreenProps extends Omit<GroupProps, 'siteUid'> {
  activeSiteUid: string | null;
  group: SettingsGroupId;
  onSelectGroup: (group: SettingsGroupId) => void;
}

/** Everything that can be set, one group of it at a time. */
export function SettingsScreen({ activeSiteUid, group, onSelectGroup, ...props }: SettingsScreenProps) {
  const sites = usePortfolio().data?.rows ?? [];
  const siteUid = activeSiteUid ?? sites[0]?.site_uid ?? null;
  const settings = useAppSettings();
  const [pickedSite, setPickedSite] = useState<string | null>(null);
  const { title, description } = settingsGroupInfo(group);
  const content = useRef<HTMLDivElement>(null);
  useFocusNearby(content);

  function pickSite(uid: string) {
    setPickedSite(uid);
    props.onSelectSite(uid);
  }
  return (
    <section aria-label="Settings">
      <SettingsHead group={group} siteUid={siteUid} sites={sites} onSelectSite={pickSite} />
      <Columns className={styles.columns}>
        <GroupNavigation group={group} onSelectGroup={onSelectGroup} />
        <div ref={content} className={styles.group}>
          <header>
            <h2 className="head">{title}</h2>
            <p className="muted">{description}</p>
          </header>
          {/* What was said is over with another group or site, unless a removed site makes way by itself. */}
          <NoticeBoard about={`${group} ${pickedSite}`}>
            <NoticesInView />
            <GroupContent group={group} siteUid={siteUid} {...props} />
          </NoticeBoard>
          {settings.error && (
            <Banner tone="warn" icon={ShieldAlert}>
              {inWords(settings.error)}
            </Banner>
          )}
        </div>
      </Columns>
    </section>
  );
}

interface GroupContentProps extends GroupProps {
  group: SettingsGroupId;
}

function GroupContent({ group, siteUid, ...props }: GroupContentProps) {
  const portfolio = usePortfolio();
  if (!isSiteGroup(group)) {
    const Content = GROUP_COMPONENTS[group];
    return <Content siteUid={siteUid} {...props} />;
  }
  if (siteUid === null) {
    return (
      <Answer query={portfolio} unread="The sites could not be read">
        {() => <EmptyState title="Add a site in Portfolio first; these settings belong to a site." />}
      </Answer>
    );
  }
  const Content = GROUP_COMPONENTS[group];
  return <Content key={siteUid} siteUid={siteUid} {...props} />;
}
