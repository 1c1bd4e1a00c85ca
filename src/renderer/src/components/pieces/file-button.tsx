import { type ChangeEvent, useRef } from 'react';
import { Button, type ButtonProps } from './button.tsx';

interface FileButtonProps extends Omit<ButtonProps, 'onClick'> {
  /** What the chooser offers: ".csv,text/csv" */
  accept: string;
  /** What is to be chosen, where the button doesn't say it. */
  fileLabel: string;
  onChoose: (file: File) => void;
}

/** Has one file chosen, which the window reads by itself. */
export function FileButton({ accept, fileLabel, onChoose, disabled, ...props }: FileButtonProps) {
  const chooser = useRef<HTMLInputElement>(null);

  function choose({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    // So that the same file can be chosen again.
    target.value = '';
    if (file && !disabled) onChoose(file);
  }
  return (
    <>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={accept}
        aria-label={fileLabel}
        disabled={Boolean(disabled)}
        onChange={choose}
      />
      <Button {...props} disabled={disabled ?? false} onClick={() => chooser.current?.click()} />
    </>
  );
}
