/*
 * Draws the inputs of a custom identity and hands each edit upward as a partial change. It holds
 * no state: the values, the logo error and the running act come from the form, whose draft merges
 * the parts. Text goes up as typed, since trimming and defaults are applied by normalise when
 * drafts are compared or saved.
 */
import { X } from 'lucide-react';
import { PRODUCT_NAME } from '#shared/brand.ts';
import type { Act } from '../../../../acts/use-act.ts';
import { IconButton } from '../../../../components/pieces/button.tsx';
import { FileButton } from '../../../../components/pieces/file-button.tsx';
import { TextAreaField } from '../../../../components/pieces/text-area-field.tsx';
import { TextField } from '../../../../components/pieces/text-field.tsx';
import { Checkbox } from '../../../../components/pieces/toggle.tsx';
import styles from './branding.module.css';
import { ACCENT, type Identity, LOGO_TYPES, readLogo, validAccent } from './identity.ts';

interface BrandingFieldsProps {
  values: Identity;
  onChange: (part: Partial<Identity>) => void;
  act: Act;
  /**
   * While this is set the draft counts as incomplete, so a failed logo blocks saving until another
   * one is read or it is cleared.
   */
  logoError: string | null;
  onLogoError: (error: string | null) => void;
}

/** An identity of one's own. */
export function BrandingFields({ values, onChange, act, logoError, onLogoError }: BrandingFieldsProps) {
  // Null while the text is unfinished. With '#12' the field shows its error and the picker falls
  // back to ACCENT, as a colour input needs a full #rrggbb value; the typed text stays in the
  // draft.
  const accent = validAccent(values.accentColor);

  // Uses the same act as saving, so one isBusy governs both the file button and the review button.
  const chooseLogo = (file: File) =>
    act.run(async () => {
      onLogoError(null);
      try {
        onChange({ logoDataUri: await readLogo(file) });
      } catch (error) {
        // Caught here, so the message appears beside the logo and not as a failed save. The
        // earlier logo stays, since onChange is reached only after a good read.
        onLogoError((error as Error).message || 'Could not read this image.');
      }
    });
  return (
    <>
      <TextField
        label="Agency name"
        required
        maxLength={120}
        value={values.agencyName}
        onChange={(agencyName) => onChange({ agencyName })}
      />
      <div className={styles.accent}>
        <TextField
          label="Accent colour"
          required
          maxLength={7}
          placeholder="#RRGGBB"
          value={values.accentColor ?? ''}
          onChange={(accentColor) => onChange({ accentColor })}
          error={accent ? undefined : 'Use # and six hexadecimal digits.'}
        />
        <input
          type="color"
          aria-label="Pick accent colour"
          value={accent ?? ACCENT}
          onChange={(event) => onChange({ accentColor: event.target.value })}
        />
      </div>
      <div className={styles.logo}>
        <span>Logo</span>
        <FileButton accept={LOGO_TYPES.join()} fileLabel="Logo" disabled={act.isBusy} onChoose={chooseLogo}>
          {values.logoDataUri ? 'Replace' : 'Choose logo'}
        </FileButton>
        {(values.logoDataUri || logoError) && (
          <IconButton
            icon={X}
            label="Clear logo"
            onClick={() => {
              // Both have to go: the button also shows for an error without a logo, and a leftover
              // error would keep the draft from being saved.
              onChange({ logoDataUri: null });
              onLogoError(null);
            }}
          />
        )}
        <p className="small muted">PNG, JPEG, WebP or static SVG under 375 KB. Logos stay in the file.</p>
        {logoError && (
          <p role="alert" className="small down">
            {logoError}
          </p>
        )}
      </div>
      <TextAreaField
        label={
          <>
            Footer <span className="muted">· Optional</span>
          </>
        }
        rows={2}
        maxLength={300}
        value={values.footerText ?? ''}
        onChange={(footerText) => onChange({ footerText })}
      />
      <Checkbox
        label={`Hide ${PRODUCT_NAME} credit`}
        checked={values.hideProductCredit ?? false}
        onChange={(hideProductCredit) => onChange({ hideProductCredit })}
      />
    </>
  );
}
