/*
 * Runs the prototype runtime in a real iframe and talks to it as the editor does, with JSON
 * messages in both directions. The tests press elements inside the frame, then compare what is
 * visible there with the last message that the runtime sent. One covers pages that fight against
 * having a single screen shown, the other the picking of an element.
 */
import { expect, onTestFinished, test } from 'vitest';
import { withPrototypeRuntime } from '#service/managers/prototypes/with-prototype-runtime.ts';

/**
 * Opens a page with this body and waits until its runtime reports ready, since commands sent
 * earlier could be lost. The frame and its listener go away when the test finishes.
 */
async function open(body: string) {
  const frame = document.createElement('iframe');
  const said: Record<string, unknown>[] = [];
  // Other windows post messages too, so only those from this frame are parsed.
  const hear = ({ source, data }: MessageEvent) => source === frame.contentWindow && said.push(JSON.parse(data));
  addEventListener('message', hear);
  onTestFinished(() => {
    frame.remove();
    removeEventListener('message', hear);
  });
  frame.srcdoc = withPrototypeRuntime(`<!doctype html><html><head></head><body>${body}</body></html>`, '');
  document.body.append(frame);
  await expect.poll(() => said.map(({ cmd }) => cmd)).toContain('ready');
  // A srcdoc frame without a sandbox shares the origin of the test, which is why its document can
  // be reached directly.
  const inside = frame.contentDocument as Document;
  const say = (cmd: string, fields: object) =>
    frame.contentWindow?.postMessage(JSON.stringify({ ...fields, id: 'qz_prototype', cmd }), '*');
  return { inside, said, say, last: (cmd: string) => said.findLast((message) => message.cmd === cmd) };
}

/**
 * The callback of the second frame runs after the first has been painted, so changes made by a
 * click have been laid out by then.
 */
const nextFrames = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));

/** Pages that show all of their screens, each in another way. */
test.each([
  ['styles that insist', '<style>body div[data-screen] { display: block !important }</style>'],
  ['an active class of its own', '<style>.on { display: flex !important }</style><script>setInterval(() => show("class"), 5)</script>'],
  ['inline styles that insist', '<script>setInterval(() => show("style"), 5)</script>'],
  ['a hidden attribute', '<script>addEventListener("click", () => show("hide"), true)</script>'],
  [
    'an observer that never rests',
    '<script>addEventListener("load", () => new MutationObserver(() => show("style")).observe(document.body, { subtree: true, attributes: true }))</script>',
  ],
])('exactly one screen shows after any clicks, also with %s', async (_name, own) => {
  // Each button leads two screens on: a to c, b to d, c to a, d to b. Screens a and c start as
  // grid, so two would show at once without the runtime. The paragraph leads nowhere, and the link
  // points outside and names a screen that does not exist.
  const screens = ['a', 'b', 'c', 'd'].map(
    (id, index, all) =>
      `<div data-screen="${id}" style="display: ${index % 2 ? 'none' : 'grid'}"><button data-nav="${all[(index + 2) % 4]}">On</button><p>Nothing</p><a href="https://example.com" data-nav="x">Out</a></div>`,
  );
  const show = `<script>const show = (how) => { for (const each of document.querySelectorAll('[data-screen]')) {
    if (how === 'class') each.classList.add('on', 'qzp-active');
    if (how === 'style') each.style.setProperty('display', 'block', 'important');
    if (how === 'hide') each.hidden = true;
  } }</script>`;
  // The script with show comes first, because the page's own scripts call it.
  const { inside, last } = await open(show + screens.join('') + own);
  const visible = () => [...inside.querySelectorAll<HTMLElement>('[data-screen]')].filter((each) => each.offsetHeight > 0);
  for (let round = 0; round < 12; round++) {
    const all = [...inside.querySelectorAll<HTMLElement>('button, p, a')];
    // The markup has twelve such elements, and 7 shares no factor with 12, so twelve rounds reach
    // each of them once: 0, 7, 2, 9 and so on. Elements on hidden screens are clicked as well.
    all[(round * 7) % all.length]?.click();
    await nextFrames();
    // Polled, because the scripts of the page may show the other screens again between two looks.
    await expect.poll(() => visible().map((each) => each.dataset.screen)).toEqual([last('screens')?.screen]);
  }
});

test('who selects picks an element instead of pressing it, and hears where it is', async () => {
  const body = `<div data-screen="home"><section id="home"><div class="card"><button data-qzid="7" data-nav="next" class="btn primary large">Go on</button></div></section></div><div data-screen="next"></div>`;
  const { inside, say, last } = await open(body);
  const button = inside.querySelector('button') as HTMLElement;
  say('selectMode', { value: true });
  await expect.poll(() => inside.body.className).toBe('qz-sel-on');
  button.click();
  // The button leads to the second screen, yet the screen is still home: the press was taken as a
  // pick.
  expect(last('screens')).toMatchObject({ screen: 'home', index: 0, count: 2 });
  const chip = inside.querySelector<HTMLElement>('[data-qz-sel-ui]');
  expect(chip?.textContent).toBe('✦ Edit with AI');
  chip?.click();
  // The selector starts at the nearest ancestor with an id, leaves out the screen around it, and
  // keeps two of the button's three classes.
  await expect
    .poll(() => last('editrequest'))
    .toMatchObject({
      screen: 'home',
      label: 'Go on',
      qzid: '7',
      selector: 'section#home > div.card > button.btn.primary',
    });
  say('selectMode', { value: false });
  // Neither the mode on the body nor the mark on the picked element may stay behind.
  await expect.poll(() => inside.querySelector('.qz-sel-on, .qz-sel-picked')).toBe(null);
  say('navigate', { to: 'prev' });
  // Going back from the first of two screens comes round to the last.
  await expect.poll(() => last('screens')).toMatchObject({ screen: 'next' });
});
