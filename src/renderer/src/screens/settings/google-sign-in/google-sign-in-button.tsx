import { Button } from '../../../components/pieces/button.tsx';
import { tip } from '../../../components/pieces/tip.ts';
import styles from './google-sign-in-button.module.css';

interface GoogleSignInButtonProps {
  disabled: boolean;
  onClick: () => void;
  /** Why it can't be pressed */
  title: string | undefined;
}

const GOOGLE_SIGN_IN_LABEL = 'Sign in with Google';

/** Google's own pictures of its button, by palette. The folder says where they come from. */
const ARTWORK = Object.entries(
  import.meta.glob<string>('../../../../../../assets/google-sign-in/{dark,light}.{png,svg}', {
    eager: true,
    query: '?url',
    import: 'default',
  }),
).map(([path, address]) => ({ address, theme: path.includes('/dark.') ? 'dark' : 'light' }));

/** As Google wants it to look, in a build that has the pictures; a plain button otherwise. */
export function GoogleSignInButton({ disabled, onClick, title }: GoogleSignInButtonProps) {
  if (ARTWORK.length < 2) {
    return (
      <Button look="primary" disabled={title ?? disabled} onClick={onClick}>
        {GOOGLE_SIGN_IN_LABEL}
      </Button>
    );
  }
  return (
    <button type="button" className={styles.button} disabled={disabled} onClick={onClick} {...tip(title)}>
      {ARTWORK.map(({ address, theme }) => (
        <img key={theme} src={address} data-for={theme} alt="" width={180} height={40} draggable={false} />
      ))}
      <span className="unseen">{GOOGLE_SIGN_IN_LABEL}</span>
    </button>
  );
}
