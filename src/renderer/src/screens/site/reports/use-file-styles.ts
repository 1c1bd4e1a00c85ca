import { useLayoutEffect } from 'react';

/** Dresses the window's copy of a file in the styles that the file has, for as long as it is shown. */
export function useFileStyles(text: string): void {
  useLayoutEffect(() => {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(text);
    document.adoptedStyleSheets.push(sheet);
    return () => {
      document.adoptedStyleSheets = document.adoptedStyleSheets.filter((each) => each !== sheet);
    };
  }, [text]);
}
