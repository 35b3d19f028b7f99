/*
 * Checks that a page rebuilt from its captured paint objects shows its words where the browser
 * puts them. The same HTML goes two ways: through `capture`, `fromPaint` and `render` into a
 * holder, and straight into an iframe. `wordsIn` reads both results from the live DOM, so both are
 * split and measured by one rule, and the test then pairs the words off.
 */
import '#editor/window/editor.css';
import { marked } from 'marked';
import { expect, test } from 'vitest';
import type { PaintObject } from '#contract/paint-object.ts';
import { readWireframe } from '#contract/powerups/wireframe.ts';
import { measureHTML } from '#editor/render/measure.ts';
import bigNumbers from '../../../../../../node_modules/bignumber.js/doc/API.html?raw';
import bootstrap from '../../../../../../node_modules/bootstrap/dist/css/bootstrap.css?raw';
import fuzzysort from '../../../../../../node_modules/fuzzysort/README.md?raw';
import { deviceOr, inset } from '../drawing/devices.ts';
import { render } from '../drawing/screen.ts';
import { storedForm } from '../drawing/stored.ts';
import { loadPageFonts } from './fonts.ts';
import { fromPaint } from './from-paint.ts';

/**
 * The default width must equal that of the iframe in the test, or lines would wrap at other words.
 */
const capture = async (html: string, width = 1280) => JSON.parse(await measureHTML(html, width)) as PaintObject[];

/**
 * `x` is the left edge of the word, but `y` is its middle, so that line boxes of unlike height
 * still compare.
 */
interface Word {
  readonly word: string;
  readonly x: number;
  readonly y: number;
}

/** The place in the browser of each word below this node; one that it breaks is several. */
function wordsIn(root: Node, away = { x: 0, y: 0 }): Word[] {
  const page = root.ownerDocument as Document;
  const walker = page.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const range = page.createRange();
  const words: Word[] = [];
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    // A word ends after its hyphens, where a line may break: "well-known" gives "well-" and
    // "known". Right-to-left marks count as blanks.
    for (const { 0: word, index } of (node.nodeValue ?? '').matchAll(/[^\s\u200f-]+-*|-+/g)) {
      range.setStart(node, index);
      range.setEnd(node, index + word.length);
      // Only the first box counts, and words without a box or at most 1px wide are passed over as
      // not visible.
      const [box] = range.getClientRects();
      if (box && box.width > 1) words.push({ word, x: box.left - away.x, y: (box.top + box.bottom) / 2 - away.y });
    }
  }
  return words;
}

test.each([
  ['a manual', bigNumbers.replaceAll(/<script.*?<\/script>/gs, ''), 6900],
  ['a page of a framework', `<style>${bootstrap}</style><main class="container">${marked.parse(fuzzysort)}</main>`, 400],
  [
    'a page in Hebrew',
    `<div dir="rtl" style="font: 16px/24px Arial; width: 420px">שלום <a href="#">Ada Lovelace</a> כתבה את התוכנית הראשונה בעולם, <b>ב-1843</b>,
      עבור המכונה של אדם אחד: Charles Babbage, ולא ראתה אותה עובדת. <i>כך</i> זה היה.</div><p style="font: 16px Arial">They say שלום עולם twice</p>`,
    20,
  ],
])('each word of %s stands once, and where the browser has it', async (_, html, least) => {
  const objects = await capture(html);
  // Has to come before `fromPaint`, which picks each font by the metrics loaded so far.
  await loadPageFonts(objects);
  const page = fromPaint(objects);
  const frame = Object.assign(document.createElement('iframe'), { srcdoc: html });
  Object.assign(frame.style, { position: 'fixed', inset: '0 auto auto 0', border: '0', width: '1280px', height: '800px' });
  document.body.append(frame);
  await new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
  const shown = frame.contentDocument as Document;
  frame.style.height = `${shown.documentElement.scrollHeight}px`;
  const asked = wordsIn(shown.body);
  frame.remove();
  const holder = document.createElement('div');
  Object.assign(holder.style, { position: 'fixed', inset: '0 auto auto 0' });
  // As another window reads it.
  const nodes = storedForm(readWireframe({ nodes: page.nodes })).nodes;
  holder.innerHTML = render({ nodes }, { theme: page, device: page.device as string, w: page.w as number, h: page.h as number });
  document.body.append(holder);
  const { l, t } = inset(deviceOr(page.device));
  // The signs of lists are no words of the page.
  const left = wordsIn(holder, { x: l, y: t }).filter(({ word }) => word !== '•');
  holder.remove();
  const missing = asked.filter(({ word, x, y }) => {
    const at = left.findIndex((other) => other.word === word && Math.abs(other.x - x) <= 3 && Math.abs(other.y - y) <= 3);
    // Each drawn word can answer for one asked word only, so a word drawn twice remains in `left`
    // and fails the test.
    if (at >= 0) left.splice(at, 1);
    return at < 0;
  });
  // Without this, a page that yielded no words at all would pass.
  expect(asked.length).toBeGreaterThan(least);
  expect({ missing, left }).toEqual({ missing: [], left: [] });
});
