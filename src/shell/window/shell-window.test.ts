import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestWindow, testSettings } from '../testing/test-window.ts';
import type { Sender } from './bridge.ts';
import type { PageResponse } from './scheme.ts';

const POLICY = "default-src 'none'; script-src 'self'; style-src 'self'; img-src 'self' data:";

test('shows the files of its own scheme, under their policy', async () => {
  const asked: string[] = [];
  const files: Record<string, [type: string, body: string]> = {
    '/': [
      'text/html',
      '<title>Mine</title><link rel=stylesheet href=/s.css><script type=module src=/m.js></script><script>inline = 1</script>' +
        '<img id=relative src=/i.svg><img id=absolute src="notes://window/i.svg">',
    ],
    '/s.css': ['text/css', 'body { color: rgb(1, 2, 3) }'],
    '/m.js': ['text/javascript', 'document.body.append(location.hash)'],
    '/i.svg': ['image/svg+xml', '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>'],
  };
  const { page } = await openTestWindow('', {
    address: 'notes://window/#/start',
    source: {
      serve(address): PageResponse {
        asked.push(address);
        const [type, body] = files[new URL(address).pathname] ?? ['text/plain', ''];
        return { status: 200, headers: { 'Content-Type': type, 'Content-Security-Policy': POLICY }, body };
      },
    },
  });
  expect(asked).toEqual(expect.arrayContaining(Object.keys(files).map((path) => `notes://window${path}`)));
  expect(await page.evaluate('document.body.innerText.trim()')).toBe('#/start');
  expect(await page.evaluate('getComputedStyle(document.body).color')).toBe('rgb(1, 2, 3)');
  expect(await page.evaluate('[relative.width, absolute.width, typeof inline]')).toEqual([7, 7, 'undefined']);
  expect(await page.evaluate('isSecureContext')).toBe(true);
});

test('bridges calls with their sender, answers, failures and events', async () => {
  const senders: Sender[] = [];
  const { window, page } = await openTestWindow('<title>Bridge</title>', {
    bridge: {
      global: 'notes',
      script: (port) => ({
        ask: (input: unknown) => port.call('ask', input),
        on: (listener: (message: unknown) => void) => port.on('news', listener),
      }),
      async onCall(channel, message, sender) {
        senders.push(sender);
        if (message === 'fail') throw new Error('No such note.');
        return { channel, message };
      },
    },
  });
  const strange = JSON.parse('{"__proto__": "own", "text": "\\u2028 \\"é\\" 😀 </script>", "none": null}');
  const answer = await page.evaluate(
    `notes.ask(JSON.parse(${JSON.stringify(JSON.stringify(strange))})).then(JSON.stringify)`,
  );
  expect(answer).toBe(JSON.stringify({ channel: 'ask', message: strange }));
  expect(senders).toEqual([
    { windowId: window.id, frame: { id: window.mainFrame, url: 'notes://window/', isMainFrame: true } },
  ]);
  await expect(page.evaluate("notes.ask('fail')")).rejects.toThrow('No such note.');
  await expect(page.evaluate('notes.ask({ amount: NaN })')).rejects.toThrow("NaN can't be sent.");

  await page.evaluate('heard = []; stop = notes.on((m) => heard.push(m)); notes.on((m) => heard.push(m))');
  window.send('news', 1);
  window.send('other', 2);
  await expect.poll(() => page.evaluate('heard')).toEqual([1, 1]);
  await page.evaluate('stop()');
  window.send('news', 3);
  await expect.poll(() => page.evaluate('heard')).toEqual([1, 1, 3]);

  const frame = 'document.body.appendChild(document.createElement("iframe")).contentWindow';
  expect(await page.evaluate(`typeof ${frame}.notes`)).toBe('undefined');
  const traces = 'Object.getOwnPropertyNames(window).filter((name) => /^(bridge|report$)/.test(name))';
  expect(await page.evaluate(traces)).toEqual([]);
});

test('stays on its page, alone, and asks for nothing', async () => {
  const { page } = await openTestWindow('<title>Here</title><a id=link href="https://example.com/">out</a>');
  await page.evaluate('here = true');
  for (const leave of [
    'location.href = "https://example.com/"',
    'location.href = "about:blank"',
    'location.href = URL.createObjectURL(new Blob(["x"], { type: "text/html" }))',
    'location.href = "mailto:a@example.com"',
    'location.href = "/elsewhere"',
    'location.reload()',
    'window.open("about:blank")',
    'alert("stuck")',
  ])
    await page.evaluate(`{ ${leave} }`);
  for (const modifiers of [[], ['Control'], ['Shift']] as const)
    await page.locator('#link').click({ modifiers: [...modifiers] });
  await page.locator('#link').click({ button: 'middle' });
  await page.waitForTimeout(200);
  expect(await page.evaluate('[here, location.href]')).toEqual([true, 'https://window.invalid/']);
  expect(page.context().pages()).toHaveLength(1);
  await page.evaluate('location.hash = "#/next"; history.replaceState(null, "", "#/last")');
  expect(await page.evaluate('[here, location.hash]')).toEqual([true, '#/last']);

  const refused: Record<string, string> = {
    'navigator.mediaDevices.getDisplayMedia()': 'NotAllowedError',
    'Notification.requestPermission()': 'denied',
    'navigator.clipboard.readText()': 'NotAllowedError',
    'new Promise((_, no) => navigator.geolocation.getCurrentPosition(_, (e) => no(Error(e.code))))':
      'Error: 1',
    'navigator.usb.requestDevice({ filters: [] })': 'NotFoundError',
    'showDirectoryPicker()': 'NotAllowedError',
  };
  for (const [question, answer] of Object.entries(refused)) {
    await page.locator('body').click();
    expect(await page.evaluate(`${question}.catch(String)`), question).toContain(answer);
  }
});

test("takes the browser's commands from the keyboard and leaves the rest", async () => {
  const { page } = await openTestWindow('<title>Keys</title><input id=field value=word>');
  await page.evaluate('pressed = []; addEventListener("keydown", (e) => pressed.push(e.defaultPrevented))');
  await page.locator('#field').focus();
  const isTaken = async (keys: string) => {
    await page.evaluate('pressed.length = 0');
    await page.keyboard.press(keys);
    return (await page.evaluate<boolean[]>('pressed')).at(-1);
  };
  const taken =
    'Control+t Control+n Control+Shift+n Control+j Control+p Control+s Control+f Control+r F1 F5 F12';
  for (const keys of `${taken} Control+Shift+i Control+Shift+c Shift+Escape Control+Shift+Delete`.split(' '))
    expect(await isTaken(keys), keys).toBe(true);
  for (const keys of 'a Escape Control+a Control+c Control+v Control+z Control+Shift+Z Alt+ArrowLeft Home'.split(
    ' ',
  ))
    expect(await isTaken(keys), keys).toBe(false);
});

test('lives through a crash of its page, and tells how it ended', async () => {
  const { window, page } = await openTestWindow('<title>Life</title>');
  const events: string[] = [];
  for (const name of ['loaded', 'crashed', 'closed'] as const)
    window.on(name, (how?: string) => events.push(how ? `${name}: ${how}` : name));
  page.goto('chrome://crash').catch(() => {});
  await expect.poll(() => events).toEqual(['crashed', 'loaded']);
  await window.close();
  expect(events.at(-1)).toBe('closed: closed');
  expect(window.isOpen).toBe(false);
});

test('tells of a browser that died', async () => {
  const { window, page } = await openTestWindow('<title>Lost</title>');
  const end = new Promise((resolve) => window.on('closed', resolve));
  const browser = await page.context().browser()!.newBrowserCDPSession();
  browser.send('Browser.crash').catch(() => {});
  expect(await end).toBe('lost');
});

test("writes dates in fields as in the page's language", async () => {
  const { page } = await openTestWindow('<html lang="en-AU"><title>Day</title><input type=date>');
  const session = await page.context().newCDPSession(page);
  const { root } = await session.send('DOM.getDocument', { depth: -1, pierce: true });
  expect(JSON.stringify(root).match(/(?<="nodeValue":")(dd|mm|yyyy)(?=")/g)).toEqual(['dd', 'mm', 'yyyy']);
});

test('keeps its smallest size', async () => {
  const { page } = await openTestWindow('<title>Size</title>', { minSize: { width: 600, height: 500 } });
  const session = await page.context().newCDPSession(page);
  const { windowId } = await session.send('Browser.getWindowForTarget');
  await session.send('Browser.setWindowBounds', { windowId, bounds: { width: 300, height: 550 } });
  await expect.poll(() => page.evaluate('[outerWidth, outerHeight]')).toEqual([600, 550]);
});

test.runIf(process.platform === 'linux')('says when there is no screen', async () => {
  vi.stubEnv('DISPLAY', '');
  vi.stubEnv('WAYLAND_DISPLAY', '');
  onTestFinished(() => void vi.unstubAllEnvs());
  const opening = openTestWindow('', {}, { ...testSettings(), hidden: false });
  await expect(opening).rejects.toThrow('Notes found no screen to open its window on.');
});

test('remembers what its page stored, unless it is a passing window', async () => {
  const settings = testSettings();
  const visit = async (passing: boolean) => {
    const { window, page } = await openTestWindow('<title>Visits</title>', { passing }, settings);
    const visits = await page.evaluate('localStorage.visits = Number(localStorage.visits ?? 0) + 1');
    await window.close();
    return visits;
  };
  expect([await visit(false), await visit(false), await visit(true), await visit(true)]).toEqual([
    1, 2, 1, 1,
  ]);
  expect(readdirSync(join(settings.folder, 'temporary'))).toEqual([]);
});
