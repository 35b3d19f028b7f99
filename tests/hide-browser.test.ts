/*
 * Presses keys and clicks in real pages and checks whether the browser was kept from acting on
 * them, while the page must not notice that. A listener put into the page notes the last event,
 * and the test reads that note after each press. Further tests follow the menu of a text field and
 * the theme across windows. They share an application, but each asks for a page of its own.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Frame } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { openProject } from './harness/open-project.ts';
import { shareApplication } from './harness/share-application.ts';

/**
 * These must be kept from the browser; the first entry makes ten keys of its ten letters.
 */
const browserKeys = [
  ...[...'nthjupfsor'].map((key) => `Control+${key}`),
  'F5',
  'F12',
  'Control+Shift+C',
  'Control+Shift+Delete',
  'Shift+Escape',
  'Alt+ArrowLeft',
];
/** For fields, and for the size of the interface. */
const freeKeys = [
  ...[...'acxvz0-='].map((key) => `Control+${key}`),
  'Control+Shift+Z',
  'Control+Shift+ArrowLeft',
  'Control+Backspace',
  'p',
];

/** Runs in the page: whether the browser was kept from the last key or right click, and whether the page took it for used. */
function watchEvents(): void {
  // The getter of the prototype tells the truth even where an event carries a property of the same
  // name that hides it. Reading the event itself gives what a page would see, so the two can
  // differ.
  const isKept = Object.getOwnPropertyDescriptor(Event.prototype, 'defaultPrevented')?.get;
  const note = (event: Event) => Object.assign(globalThis, { last: { isKept: isKept?.call(event), looksUsed: event.defaultPrevented } });
  // Listens on the window in the capture phase, before handlers further inside. What keeps the
  // browser away must therefore have acted by then.
  for (const type of ['keydown', 'contextmenu']) addEventListener(type, note, true);
}

test('the browser gets no key or right click of its own, in a window and in a foreign frame, and the page gets them all', async () => {
  const app = await shareApplication();
  const page = await app.page('signin');
  const site = createServer((_, answer) => answer.setHeader('content-type', 'text/html').end('<p>A page of somebody else')).listen(
    0,
    '127.0.0.1',
  );
  onTestFinished(() => void site.close());
  // The port is known only after this, since 0 lets the system choose one.
  await once(site, 'listening');
  const address = `http://localhost:${(site.address() as AddressInfo).port}/`;
  await page.evaluate((src) => {
    document.body.append(Object.assign(document.createElement('iframe'), { src, style: 'position: fixed; top: 0; left: 0; z-index: 9' }));
  }, address);
  await expect.poll(() => page.frame({ url: address })).toBeTruthy();

  // The mouse counts from the corner of the window for both: 100, 130 lies within the foreign
  // frame, 40, 400 below it.
  const places: [Frame, x: number, y: number][] = [
    [page.mainFrame(), 40, 400],
    [page.frame({ url: address }) as Frame, 100, 130],
  ];
  for (const [frame, x, y] of places) {
    // Each frame has globals and events of its own, so the listener goes into each. The function
    // is sent as text and can use nothing from outside itself.
    await frame.evaluate(watchEvents);
    const last = () => frame.evaluate(() => Reflect.get(globalThis, 'last'));
    const rightClick = () => page.mouse.click(x, y, { button: 'right' }).then(last);
    // A new frame takes clicks once it has been painted.
    await expect.poll(rightClick).toEqual({ isKept: true, looksUsed: false });
    // The keys go to the frame that has the focus, hence after the clicks. Control+t must be kept
    // and Control+a not, but neither may look used.
    for (const key of [...browserKeys, ...freeKeys]) {
      await page.keyboard.press(key);
      expect(await last(), key).toEqual({ isKept: browserKeys.includes(key), looksUsed: false });
    }
  }
});

test('on a Mac the keys that end, hide and write stay as everywhere there', async () => {
  const app = await shareApplication();
  const page = await app.page('signin');
  // An own property hides the one of the prototype. It is set on an open page, so it counts only
  // for code that reads the platform from then on.
  await page.evaluate(() => Object.defineProperty(navigator, 'platform', { value: 'MacIntel' }));
  await page.evaluate(watchEvents);
  const ofTheSystem = ['Meta+q', 'Meta+h', 'Meta+m', 'Meta+Alt+h', 'Control+Meta+f', 'Meta+c', 'Control+e', 'Alt+l'];
  const ofTheBrowser = ['Meta+t', 'Meta+r', 'Meta+Alt+i', 'Meta+Shift+n'];
  for (const key of [...ofTheSystem, ...ofTheBrowser]) {
    await page.keyboard.press(key);
    const isKept = await page.evaluate(() => Reflect.get(globalThis, 'last').isKept);
    // The keys of the system must reach it, so only those of the browser are expected to be kept.
    expect(isKept, key).toBe(ofTheBrowser.includes(key));
  }
});

test('a text field cuts and pastes by its menu, and keeps the focus meanwhile', async () => {
  const app = await shareApplication();
  const page = await app.page('signin');
  const field = page.getByRole('textbox', { name: 'Email' });
  await field.fill('ada');
  // A field that loses the focus removes itself, and the next step then fails for want of it.
  await field.evaluate((field) => field.addEventListener('blur', () => field.remove()));
  // The order matters: Cut needs the selection, and Paste needs what was cut.
  for (const [label, text] of [
    ['Select all', 'ada'],
    ['Cut', ''],
    ['Paste', 'ada'],
  ]) {
    await field.click({ button: 'right', position: { x: 16, y: 8 } });
    await page.getByRole('menuitem', { name: label }).click();
    await expect.poll(() => field.inputValue()).toBe(text);
  }
});

test('the chosen theme reaches an open editor and a new dialog', async () => {
  const app = await shareApplication();
  const { editor, user } = await openProject(app);
  const dashboard = await app.signIn(user);
  await dashboard.getByRole('button', { name: 'Account' }).click();
  await dashboard.getByRole('menuitem', { name: 'Dark theme' }).click();
  // Not awaited, because the test needs only the dialog and not its answer. A failure is
  // swallowed, or it would count as an unhandled rejection.
  app.ask(editor, 'showSaveDialog', {}).catch(() => {});
  // The editor was open before the theme was chosen and the dialog opens after it, so both ways
  // are covered.
  for (const page of [editor, await app.page('save-dialog')]) await page.locator('body[data-theme=dark]').waitFor({ state: 'attached' });
});
