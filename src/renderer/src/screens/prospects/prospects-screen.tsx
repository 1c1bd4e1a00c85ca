/*
 * Puts together the prospects screen: the form for a teardown, the list of results, and the view
 * for the agency's pitch branding. The list, branding and settings are read here and passed down,
 * along with the filter and the search field, which the head and the list both use. The branding
 * view covers the rest by hiding it, not unmounting it. A new focusNonce brings back the list
 * without filters.
 */
import { ArrowDown, Palette, RefreshCw } from 'lucide-react';
import { useRef, useState } from 'react';
import { useNotices } from '../../acts/notices.ts';
import { useCall } from '../../bridge/use-call.ts';
import { plural } from '../../components/format/figures.ts';
import { useFocusNearby } from '../../components/keyboard/use-focus-nearby.ts';
import { Banner } from '../../components/pieces/banner.tsx';
import { Button, IconButton } from '../../components/pieces/button.tsx';
import { NoticeBanners } from '../../components/pieces/notice-banners.tsx';
import { ScreenHead } from '../../components/pieces/screen-head.tsx';
import { AgencyBranding } from '../site/reports/branding/agency-branding.tsx';
import { NO_FILTER } from './list/filter-prospects.ts';
import { ProspectList } from './list/prospect-list.tsx';
import styles from './prospects-screen.module.css';
import { TeardownForm } from './teardown/teardown-form.tsx';
import { useTeardown } from './teardown/use-teardown.ts';

interface ProspectsScreenProps {
  /** Changes with everything that is asked for here. */
  focusNonce?: number | undefined;
  onOpenSite: (siteUid: string) => void;
  /** The prospect has become a client. */
  onPromoted: (siteUid: string) => void;
  onOpenSpendSettings?: () => void;
}

/** Looks at the sites of those who may become clients, and keeps what was found. */
export function ProspectsScreen({ focusNonce, onOpenSpendSettings, ...places }: ProspectsScreenProps) {
  const notices = useNotices();
  const [isBranding, setBranding] = useState(false);
  const [filter, setFilter] = useState(NO_FILTER);
  // The first nonce counts as answered, since the screen opens with no filter and without branding
  // anyway.
  const [answeredNonce, setAnsweredNonce] = useState(focusNonce);
  // State is set during the render, so React starts over before it draws the children with the old
  // filter. Noting the nonce as answered keeps this from repeating.
  if (focusNonce !== answeredNonce) {
    setAnsweredNonce(focusNonce);
    if (focusNonce !== undefined) {
      // The row that is asked for has to be there to be shown.
      setBranding(false);
      setFilter(NO_FILTER);
    }
  }
  const list = useCall('prospect.list', {}, { invalidateDomains: ['sites', 'runs', 'ranks', 'spend'] });
  // A null siteUid asks for the agency's default and not for a site's own branding.
  const branding = useCall('reports.getBranding', { siteUid: null }, { invalidateDomains: ['sites'] });
  const settings = useCall('settings.get', {}, { invalidateDomains: ['spend'] });
  // Undefined until the settings are read, which isn't the same as false.
  const dfsConfigured = settings.data?.dfsConfigured;
  const teardown = useTeardown(dfsConfigured);
  const prospects = useRef<HTMLDivElement>(null);
  useFocusNearby(prospects);
  const brandingButton = useRef<HTMLButtonElement>(null);
  const searchField = useRef<HTMLInputElement>(null);
  // Stays 0 until the list is read, which hides the button that leads to it.
  const count = list.data?.prospects.length ?? 0;
  // Falsy while branding is unread, belongs to a site or is switched off; the note then names no
  // agency.
  const brand = branding.data?.siteUid === null && branding.data.branding.enabled && branding.data.branding;

  function closeBranding() {
    setBranding(false);
    // The button sits in the part that is still hidden at this point, and a hidden element can't
    // take focus. Waiting a frame lets React show it first.
    requestAnimationFrame(() => brandingButton.current?.focus());
  }
  return (
    <>
      {isBranding && (
        <>
          <ScreenHead title="Prospects" />
          <AgencyBranding
            saved={branding}
            siteUid={null}
            onClose={closeBranding}
            onSaved={(notice) => {
              // A price worked out under the earlier branding is dropped before the form shows
              // again.
              teardown.invalidatePrice();
              notices.tell(notice);
              closeBranding();
            }}
          />
        </>
      )}
      {/* It keeps what was typed, priced and told. */}
      <div ref={prospects} hidden={isBranding}>
        <ScreenHead
          title="Prospects"
          note={`Check a business’s website and prepare a one-page pitch.${brand ? ` New prospects use ${brand.agencyName} branding.` : ''}`}
          actions={
            <>
              <Button
                ref={brandingButton}
                look="quiet"
                icon={Palette}
                disabled={teardown.isLocked}
                onClick={() => setBranding(true)}
              >
                Pitch branding
              </Button>
              {count > 0 && (
                <Button look="quiet" data-offline-ok="" onClick={() => searchField.current?.focus()}>
                  {plural(count, 'prospect')}
                  <ArrowDown />
                </Button>
              )}
              <IconButton icon={RefreshCw} label="Refresh prospects" onClick={list.reload} />
            </>
          }
        />
        <div className={styles.messages}>
          <NoticeBanners dismissible />
          {branding.data?.needsRepair && (
            <Banner tone="warn">
              The agency default is invalid. Open Pitch branding to replace it before preparing a new pitch.
            </Banner>
          )}
        </div>
        <TeardownForm
          teardown={teardown}
          dfsConfigured={dfsConfigured}
          isUnread={settings.error !== undefined}
          onOpenSpendSettings={onOpenSpendSettings}
        />
        <ProspectList
          query={list}
          filter={filter}
          onFilter={setFilter}
          searchField={searchField}
          {...places}
        />
      </div>
    </>
  );
}
