/*
 * Renders the text for a service that can't be switched from the window, and checks that the
 * reason is shown in both cases.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { NotFromHere } from './background-service-card.tsx';

test.each([
  [true, 'The systemd user units are not installed.'],
  [false, 'systemctl is not installed or not on PATH.'],
])('where systemd answers (%s), the command is named that adds the login service', (available, reason) => {
  const text = renderToStaticMarkup(<NotFromHere available={available} enabled={false} reason={reason} />);
  expect(text).toContain(reason);
  // The closing tag ties the match to the command's own element.
  expect(text.includes('drumel service enable</code>')).toBe(available);
});
