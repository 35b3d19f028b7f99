/*
 * Checks where widgets go when a screen changes its font, using two made-up fonts of which one is
 * twice as wide as the other. Each test describes the screen as it stood in the narrow font, asks
 * placesInLook for the new places, and expects only the widgets that change to be named.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import type { WireframeScreen } from '../document/screen.ts';
import { METRICS, setMetrics } from '../drawing/words/measure.ts';
import { placesInLook } from './new-letters.ts';

const node = (id: string, y: number, h: number, rest: Partial<WireframeNode> = {}): WireframeNode => ({
  id,
  type: 'button',
  x: 16,
  y,
  w: 160,
  h,
  ...rest,
});
const words = { type: 'text', props: { text: 'Wide words need more lines' } };
const lookIn = (font: string) => ({ theme: 'hifi', mode: 'light', accent: '', font }) as const;
const free = { type: 'box', props: { layout: 'none' } };

/** Fonts whose letters all have one width, in ems. */
function measureFonts(): void {
  for (const [family, width] of Object.entries({ 'Narrow Sans': 0.4, 'Wide Sans': 0.8 })) {
    // Covers the character codes 32 to 126. The metrics are shared by the whole module, so each
    // font is removed again after its test.
    setMetrics(family, Object.fromEntries(Array.from({ length: 95 }, (_, at) => [32 + at, width])));
    onTestFinished(() => void METRICS.delete(family));
  }
}
const screen = (font: string, given: WireframeNode[]): WireframeScreen => ({
  nodes: given,
  look: lookIn(font),
  device: 'phone',
  size: { w: 390, h: 844 },
});

test('what stands below a text keeps its distance in a wider font, all else its place, and the former font gives all back', () => {
  measureFonts();
  const nodes = [
    node('text', 20, 20, words),
    node('beside', 20, 100, { x: 200 }),
    node('below', 50, 40),
    node('card', 140, 60, free),
    node('inside', 150, 20, { ...words, parent: 'card' }),
    node('under', 172, 20, { parent: 'card' }),
    node('far', 740, 40),
    node('bar', 800, 83, { type: 'tabbar', x: 0, w: 390 }),
  ];
  // The text grows by 40 and pushes "below" by as much. The foot of that part comes only 10 lower,
  // because "beside" already reached to 120, so the card moves by 10. Its own text grows by 40 as
  // well, which moves "under" by 50. The wide space above "far" takes up the rest.
  const wide = placesInLook(screen('Wide Sans', nodes), lookIn('Narrow Sans'));
  expect(wide).toEqual({
    text: { y: 20, h: 60 },
    below: { y: 90, h: 40 },
    card: { y: 150, h: 100 },
    inside: { y: 160, h: 60 },
    under: { y: 222, h: 20 },
  });
  // The way back starts from the moved places, so an error in either direction would show as a
  // difference from the first nodes.
  const after = nodes.map((each) => ({ ...each, ...wide[each.id] }));
  const back = placesInLook(screen('Narrow Sans', after), lookIn('Wide Sans'));
  expect(after.map((each) => ({ ...each, ...back[each.id] }))).toEqual(nodes);
});

test('a line that a wider font would cut gets its width, away from the nearer edge, where others leave it room', () => {
  measureFonts();
  const link = (id: string, y: number, x: number, rest: Partial<WireframeNode> = {}) =>
    node(id, y, 24, { type: 'link', x, w: 90, props: { text: 'See all dishes' }, ...rest });
  const nodes = [
    link('left', 20, 16),
    link('right', 60, 284),
    link('middle', 100, 150),
    link('hemmed', 140, 16),
    link('beside', 140, 112, { props: { text: 'More' } }),
    link('cut', 180, 16, { w: 40 }),
    node('field', 220, 40, { type: 'search', w: 110, props: { placeholder: 'Search all' } }),
  ];
  // The 14 characters at size 13 and 0.8 em need 145.6 pixels. In the narrow font they needed half
  // of that and fitted into 90.
  const w = expect.toSatisfy((width: number) => width >= 14 * 13 * 0.8 && width < 180);
  const { left, right, middle, ...others } = placesInLook(screen('Wide Sans', nodes), lookIn('Narrow Sans'));
  expect([left, right, middle]).toEqual([
    { x: 16, w },
    { x: 374 - (right?.w ?? 0), w },
    { x: expect.any(Number), w },
  ]);
  // The middle link keeps its centre at 195, so twice x plus the width stays near 390. The
  // negative precision allows about 1.6 for rounding.
  expect(2 * (middle?.x ?? 0) + (middle?.w ?? 0)).toBeCloseTo(390, -0.5);
  // "hemmed" has a neighbour 6 pixels away, and "cut" was too narrow for its words before, so
  // neither changes.
  expect(others).toEqual({});
});
