/*
 * Offers a text area for path globs and turns its raw text into a list.
 */
import { TextAreaField } from '../../../components/pieces/text-area-field.tsx';

interface ScopeGlobsFieldProps {
  id: string;
  value: string;
  onChange: (value: string) => void;
  disabled?: boolean;
}

/** Which files a change may touch. */
export function ScopeGlobsField(props: ScopeGlobsFieldProps) {
  return (
    <TextAreaField
      label="Allowed paths (optional)"
      hint="One glob per line from the repository root, for example src/pages/services/** or src/content/. * matches inside one folder, ** any number of folders. Leave empty to allow the whole repository."
      placeholder={'src/pages/services/**\nsrc/content/'}
      mono
      rows={2}
      spellCheck={false}
      {...props}
    />
  );
}

/** What stands on lines of its own, or between commas. */
export function parseScopeGlobs(text: string): string[] {
  return text
    .split(/\r?\n|,/)
    .map((piece) => piece.trim())
    .filter(Boolean);
}
