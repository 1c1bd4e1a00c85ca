import { ArrowRight, Globe, ShieldCheck } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import { Button } from '../../../components/pieces/button.tsx';
import controls from '../../../components/pieces/control.module.css';
import { Field } from '../../../components/pieces/field.tsx';
import { type HomePage, homePage } from '../../../components/site/home-page.ts';
import styles from './address-form.module.css';

const EXAMPLE = 'yourbusiness.com.au';

interface AddressFormProps {
  address: string;
  onAddress: (address: string) => void;
  isBusy: boolean;
  canCheck: boolean;
  onSubmit: (page: HomePage) => void;
  onAddWithSettings: () => void;
}

/** One question, one field, one button. */
export function AddressForm({ address, onAddress, isBusy, canCheck, ...ways }: AddressFormProps) {
  const field = useRef<HTMLInputElement>(null);
  const [isRefused, setIsRefused] = useState(false);
  const page = homePage(address);

  function submit(event: FormEvent) {
    event.preventDefault();
    if (isBusy || !canCheck) return;
    if (page) return ways.onSubmit(page);
    setIsRefused(true);
    field.current?.focus();
  }
  return (
    <form onSubmit={submit} noValidate>
      <h3 className="ask">Can Google index your home page?</h3>
      <p className={styles.lede}>Check your site’s response and indexing rules. No Google sign-in needed.</p>
      <Field
        label="Website address"
        error={
          isRefused && (
            <span role="alert">
              Enter a public website address such as {EXAMPLE}, without a username or password.
            </span>
          )
        }
        hint={
          !isRefused &&
          (page ? (
            <>
              Save as <b className="strong">{page.name}</b> and check {page.url}
            </>
          ) : (
            'Paste any page URL. Only the home address is saved.'
          ))
        }
      >
        {(control) => (
          <div className={styles.pasted}>
            <Globe />
            <input
              {...control}
              ref={field}
              className={controls.input}
              type="text"
              inputMode="url"
              placeholder={EXAMPLE}
              autoCapitalize="none"
              autoComplete="off"
              spellCheck={false}
              readOnly={isBusy}
              value={address}
              onChange={(event) => {
                setIsRefused(false);
                onAddress(event.target.value);
              }}
            />
            <Button type="submit" look="primary" disabled={isBusy || !canCheck}>
              {isBusy ? (
                'Adding site…'
              ) : (
                <>
                  Check my site <ArrowRight />
                </>
              )}
            </Button>
          </div>
        )}
      </Field>
      <footer className={styles.terms}>
        <ShieldCheck />
        Free snapshot · US$0
        <Button look="quiet" size="small" disabled={isBusy || !canCheck} onClick={ways.onAddWithSettings}>
          Add with settings
        </Button>
      </footer>
    </form>
  );
}
