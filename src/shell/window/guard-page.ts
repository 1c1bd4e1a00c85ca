// Runs in the page, in a script world of its own, before any script of the page: it may use nothing from
// outside the function. These are the few things of a page that it needs.
interface PageEvent {
  preventDefault(): void;
  composedPath(): PageElement[];
}
interface PageElement {
  href?: unknown;
  isContentEditable?: boolean;
  localName?: string;
  type?: string;
}
interface Drag extends PageEvent {
  dataTransfer: { types: string[] };
}
interface KeyPress extends PageEvent {
  keyCode: number;
  ctrlKey: boolean;
  metaKey: boolean;
  shiftKey: boolean;
  getModifierState(name: string): boolean;
}
interface Navigation extends PageEvent {
  destination: { url: string; sameDocument: boolean };
  downloadRequest: string | null;
}
type Listen = <E extends PageEvent>(event: string, listener: (event: E) => void, capture?: boolean) => void;
declare const addEventListener: Listen;
declare const document: { addEventListener: Listen; hasFocus(): boolean; visibilityState: string };
declare const navigation: { addEventListener: Listen };
declare const navigator: { platform: string };
declare const self: unknown;
declare const top: unknown;

export type PageNews = 'focused' | 'left' | 'resized';

/**
 * Keeps the page in its window and the browser's own commands out of it, and tells when the window gains or
 * loses the focus and when its size has settled. `site` is the start of every address that the page may go to;
 * such a page may be reloaded, too.
 */
export function guardPage(tell: (news: PageNews) => void, site: string | null): void {
  const onMac = navigator.platform.startsWith('Mac');
  const LETTERS_KEPT = onMac ? 'ACVXYZWQHM' : 'ACVXYZW';
  const LETTERS_KEPT_WITH_SHIFT = 'VZW';
  const DELETE = 46;
  const ESCAPE = 27;
  const F5 = 116;
  const R = 82;

  // Key codes stand for the same command whatever letters the keyboard writes.
  function isBrowserCommand(key: KeyPress): boolean {
    if (key.getModifierState('AltGraph')) return false;
    if (site && (key.keyCode === F5 || key.keyCode === R)) return false;
    const functionKey = key.keyCode - 111;
    if ([1, 3, 5, 6, 7, 12].includes(functionKey)) return true;
    const isBrowserKey = key.keyCode >= 166 && key.keyCode <= 172;
    if (isBrowserKey || (key.shiftKey && key.keyCode === ESCAPE)) return true;
    if (!(onMac ? key.metaKey : key.ctrlKey)) return false;
    if (key.shiftKey && key.keyCode === DELETE) return true;
    const isLetter = key.keyCode >= 65 && key.keyCode <= 90;
    const letter = String.fromCharCode(key.keyCode);
    if (isLetter) return !(key.shiftKey ? LETTERS_KEPT_WITH_SHIFT : LETTERS_KEPT).includes(letter);
    const isComma = key.keyCode === 188;
    return isComma;
  }

  function isOnLink(event: PageEvent): boolean {
    return event.composedPath().some((element) => element.localName === 'a' && element.href);
  }

  function takesDrop(drag: Drag): boolean {
    const [element] = drag.composedPath();
    const takesFiles = element?.localName === 'input' && element.type === 'file';
    if (drag.dataTransfer.types.includes('Files')) return takesFiles;
    const isField = element?.localName === 'input' || element?.localName === 'textarea';
    return isField || element?.isContentEditable === true;
  }

  addEventListener<KeyPress>('keydown', (key) => isBrowserCommand(key) && key.preventDefault(), true);
  addEventListener('contextmenu', (event) => event.preventDefault(), true);
  addEventListener('auxclick', (event) => isOnLink(event) && event.preventDefault(), true);
  addEventListener<KeyPress>(
    'click',
    (click) => {
      const opensWindow = click.ctrlKey || click.metaKey || click.shiftKey;
      if (opensWindow && isOnLink(click)) click.preventDefault();
    },
    true,
  );
  for (const name of ['dragover', 'drop'])
    addEventListener<Drag>(name, (drag) => !takesDrop(drag) && drag.preventDefault(), true);
  navigation.addEventListener<Navigation>('navigate', (event) => {
    const { url, sameDocument } = event.destination;
    const isAllowed = sameDocument || event.downloadRequest !== null || (site && url.startsWith(site));
    if (!isAllowed) event.preventDefault();
  });

  if (self !== top) return;
  const tellFocus = () =>
    tell(document.hasFocus() && document.visibilityState === 'visible' ? 'focused' : 'left');
  addEventListener('focus', tellFocus);
  addEventListener('blur', tellFocus);
  document.addEventListener('visibilitychange', tellFocus);
  document.addEventListener('DOMContentLoaded', tellFocus);
  let settled: ReturnType<typeof setTimeout>;
  addEventListener('resize', () => {
    clearTimeout(settled);
    settled = setTimeout(tell, 150, 'resized');
  });
}
