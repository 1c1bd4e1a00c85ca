/**
 * A tip for any element: `<span {...tip('Average position')}>`. `Tooltips` draws it, and screen readers get it as the
 * element's description, unless it is the element's name already.
 */
export function tip(text: string | undefined, name?: string) {
  if (text === undefined) return {};
  return { 'data-tip': text, 'aria-description': text === name ? undefined : text };
}
