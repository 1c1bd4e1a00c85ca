/*
 * Explains how to create an OAuth client in Google Cloud, with one set of steps for personal mode
 * and one for a team. Two buttons open and close the sets, and a single piece of state says which
 * is open, so there is at most one. The scopes to add come from the caller and are shown in the
 * team steps. The guide only gives instructions and links: it saves nothing and doesn't know how
 * far the owner has got.
 */
import { ChevronDown, type LucideIcon, User, Users } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { GOOGLE_CONSOLE } from '#shared/google-console.ts';
import { Banner } from '../../../components/pieces/banner.tsx';
import { Button } from '../../../components/pieces/button.tsx';
import { ApiLinks, ConsoleLink } from './console-link.tsx';
import styles from './google-own-client-guide.module.css';

/**
 * These names also end the ids of the two panels, so a button's aria-controls and its panel's id
 * have to use the same word.
 */
type Way = 'personal' | 'team';

/**
 * The order here is the order of the buttons. A further way needs a panel of its own below, since
 * the panels are written out and not drawn from this list.
 */
const WAYS: readonly { way: Way; label: string; icon: LucideIcon }[] = [
  { way: 'personal', label: 'Personal mode', icon: User },
  { way: 'team', label: 'Team or Google Workspace', icon: Users },
];

/**
 * TeamSteps takes the same props, and the guide hands the node on unchanged.
 */
interface GoogleOwnClientGuideProps {
  /** What to add on the Data Access page */
  scopes: ReactNode;
}

/** Leads through Google Cloud to a client of the owner's own, by one of two ways. */
export function GoogleOwnClientGuide({ scopes }: GoogleOwnClientGuideProps) {
  // Null means both are closed. Pressing “Personal mode” sets “personal”, pressing the team button
  // then switches to “team”, and pressing that one again goes back to null.
  const [open, setOpen] = useState<Way | null>(null);
  // Makes the panel ids unique on the page, so two guides in one document don't point at each
  // other's panels.
  const id = useId();
  // Both panels stay in the document and are merely hidden, so that aria-controls refers to an
  // element that exists even while its panel is closed. The remark on cost and the redirect URI
  // holds for both ways and therefore stands outside them.
  return (
    <div className={styles.guide}>
      <p>
        Create a client of the type <b className="strong">Desktop app</b> in Google Cloud. If you have one
        already, skip to the import below.
      </p>
      <div role="group" aria-label="Google Cloud setup guides" className={styles.ways}>
        {WAYS.map(({ way, label, icon }) => (
          <Button
            key={way}
            icon={icon}
            data-offline-ok=""
            aria-expanded={open === way}
            aria-controls={`${id}-${way}`}
            onClick={() => setOpen(open === way ? null : way)}
          >
            {label}
            <ChevronDown />
          </Button>
        ))}
      </div>
      {open && (
        <p className="small muted">
          Both cost nothing. Google accepts the local address that {PRODUCT_NAME} listens on, so the redirect
          URI can stay blank.
        </p>
      )}
      <div id={`${id}-personal`} hidden={open !== 'personal'} className={styles.way}>
        <PersonalSteps />
      </div>
      <div id={`${id}-team`} hidden={open !== 'team'} className={styles.way}>
        <TeamSteps scopes={scopes} />
      </div>
    </div>
  );
}

/**
 * The limits come before the steps because the choice can't be changed later for that project. The
 * account matters from the first step on: whoever creates the project is the one who can sign in.
 * This way has no step for scopes, so the guide's scopes are not passed here.
 */
function PersonalSteps() {
  return (
    <>
      <p className="small muted">
        Only the Google account that created the project can sign in. Every other account, even another owner
        of the project, gets Google’s error <code>client_user_mismatch</code>, and the project can never be
        switched to External or Internal. In return there is no verification, no user cap, no expiry after 7
        days and no unverified-app screen.
      </p>
      <ol aria-label="Personal mode steps">
        <li>
          Signed in to Google as the account that sees your Search Console and Analytics properties, open the
          onboarding page. Pick a Personal mode project, or let Google make one: it is named
          “personal-mode-app” unless you give it another name.
          <ConsoleLink href={GOOGLE_CONSOLE.personalOnboarding}>Personal mode onboarding page</ConsoleLink>
        </li>
        <li>
          For “Application type” choose “Desktop app”, tick the Terms of Service box and click “Continue”.
        </li>
        <li>
          In the “OAuth client created” dialog download the JSON file, or copy the client ID and secret,
          before you close it: Google shows the full secret only once.
        </li>
        <li>
          In the API Library, with the same project selected, enable these three APIs.
          <ApiLinks />
        </li>
      </ol>
    </>
  );
}

/**
 * The audience is chosen early because later steps depend on it: adding test users concerns an
 * External app in “Testing”, and an Internal one skips it. The caller's scopes stand in the step
 * for the Data Access page, right below its link. The closing note keeps two limits apart: the
 * expiry after seven days ends with publishing, while the unverified-app screen and the cap on new
 * users depend on the scopes and on verification.
 */
function TeamSteps({ scopes }: GoogleOwnClientGuideProps) {
  return (
    <>
      <ol aria-label="External or Internal steps">
        <li>
          On the Google Auth Platform “Overview” page click “GET STARTED” and fill in the app information (app
          name, user support e-mail), the audience and the contact information.
          <ConsoleLink href={GOOGLE_CONSOLE.overview}>Google Auth Platform overview</ConsoleLink>
        </li>
        <li>
          Under “Audience” choose “Internal” when everybody who will sign in belongs to your Google Workspace
          organisation (anyone else gets Google’s error <code>org_internal</code>), otherwise “External”.
        </li>
        <li>
          An External app starts in “Testing”: on the Audience page add each person who will sign in under
          “Test users” (at most 100).
          <ConsoleLink href={GOOGLE_CONSOLE.audience}>Audience page</ConsoleLink>
        </li>
        <li>
          On the “Data Access” page click “ADD OR REMOVE SCOPES”.
          <ConsoleLink href={GOOGLE_CONSOLE.dataAccess}>Data Access page</ConsoleLink>
          {scopes}
        </li>
        <li>
          On the “Clients” page click “CREATE CLIENT” and choose the application type “Desktop app”. Then
          download the JSON file, or copy the client ID and secret.
          <ConsoleLink href={GOOGLE_CONSOLE.clients}>Clients page</ConsoleLink>
        </li>
        <li>
          Enable these three APIs for the project.
          <ApiLinks />
        </li>
      </ol>
      <Banner tone="warn" role="note">
        <p>
          While the app is in “Testing”, Google warns each test user before they agree, and every sign-in ends
          seven days after consent: {PRODUCT_NAME} then stops reading Search Console and Analytics until you
          sign in again. “Publish app” on the Audience page ends this weekly expiry.
        </p>
        <p>
          When the Data Access page marks any of the scopes as sensitive or restricted, people see an
          unverified-app screen until Google verifies the app, and the project can gain at most 100 new users
          in all, a number Google never resets. Internal and Personal mode have neither limit.
        </p>
      </Banner>
    </>
  );
}
