/*
 * Draws wireframes outside the editor: one sign-up screen in the available themes and on other
 * devices, a set of platform widgets, and a tile for each catalogue entry. Node lists go through
 * render, which returns markup as a string, and unsafeHTML puts that into the page. Texts are
 * drawn with measured fonts, so the section asks for the fonts it needs and has itself drawn again
 * when the metrics change.
 */
import { html, type TemplateResult } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import type { ColorMode, WireframeNode } from '#contract/powerups/wireframe.ts';
import { catalog } from '#editor/powerups/wireframe/drawing/catalogue.ts';
import { look, lookSpec, THEMES, type ThemeId, type WireframeLook } from '#editor/powerups/wireframe/drawing/looks/themes.ts';
import { render } from '#editor/powerups/wireframe/drawing/screen.ts';
import { tile } from '#editor/powerups/wireframe/drawing/tile.ts';
import { loadFont } from '#editor/powerups/wireframe/drawing/words/fonts.ts';
import { onMetrics } from '#editor/powerups/wireframe/drawing/words/measure.ts';

export const title = 'Wireframes';

/** A sign-up form as wide as its screen. */
function signUp(w: number, picture: string): WireframeNode[] {
  // Above 500 the form is 400 wide and centred: 834 gives a left edge of 217 and 834 - 434 = 400.
  // Below that it keeps a margin of 24, so a phone of 390 leaves 342.
  const left = w > 500 ? w / 2 - 200 : 24;
  const wide = w - 2 * left;
  // Fills in the shared left edge and width. The rest is spread last, so a node can still replace
  // any of them.
  const node = (id: string, type: string, y: number, h: number, rest: Partial<WireframeNode> = {}): WireframeNode => ({
    id,
    type,
    x: left,
    y,
    w: wide,
    h,
    ...rest,
  });
  // The photo is taller than its parent card, 210 against 130, and the card's clip cuts off what
  // sticks out. The hidden phone field has the same place as the mail field, and the checkbox
  // follows at 424 as if it were not there, so a hidden node that was drawn by mistake would show
  // as an overlap.
  return [
    node('card', 'box', 20, 130, { props: { clip: true, fill: 'light', border: 'none' }, style: { radius: 20 } }),
    node('photo', 'image', -20, 210, { parent: 'card', props: { src: picture } }),
    node('title', 'heading', 170, 41, { props: { text: 'Create account' } }),
    node('words', 'text', 214, 44, { props: { text: 'Free for **thirty days**, and *no card* needed. You can leave __at any time__.' } }),
    node('name', 'input', 270, 64, { props: { label: 'Name', placeholder: 'How shall we call you?', icon: 'user' } }),
    node('mail', 'input', 344, 64, { props: { label: 'E-mail', placeholder: 'you@example.com', icon: 'mail' } }),
    node('phone', 'input', 344, 64, { hidden: true, props: { label: 'Phone' } }),
    node('news', 'checkbox', 424, 24, { props: { text: 'Send me the news, once a month' } }),
    node('go', 'button', 466, 46, {
      props: { text: 'Sign up', shadow: 'soft' },
      style: { accent: 'linear-gradient(100deg, #6d28d9, #db2777)' },
    }),
    node('offer', 'card', 534, 150, {
      props: {
        image: false,
        shadow: 'raised',
        title: 'For teams',
        body: 'Share what you draw, and work on it together.',
        action: 'See plans',
      },
    }),
  ];
}

/** Widgets that some themes draw in the way of their platform. */
const platform = [
  ['appbar', 0, 0, 390, 56],
  ['search', 16, 68, 358, 44],
  ['segmented', 16, 126, 358, 36],
  ['chip', 16, 176, 90, 30, { text: 'Near me', selected: true }],
  ['chip', 116, 176, 100, 30, { text: 'Open now', close: true }],
  ['toggle', 16, 220, 358, 40],
  ['input', 16, 270, 358, 64],
  ['tabs', 16, 342, 358, 40],
  ['list', 16, 392, 358, 112, { items: ['Ada · Poet', 'Grace · Captain'] }],
  ['modal', 40, 512, 310, 190],
  ['tabbar', 0, 716, 390, 64],
] as const;

/**
 * Turns the short rows into nodes. The id comes from the index because a type can occur twice, as
 * the chip does, and rows without a sixth entry get undefined props.
 */
const platformNodes = platform.map(([type, x, y, w, h, props], index): WireframeNode => ({ id: `p${index}`, type, x, y, w, h, props }));

/**
 * Encoded because the colours contain #, which would otherwise end the data and begin a fragment.
 */
const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="300" height="200" fill="#f2b880"/><circle cx="210" cy="70" r="34" fill="#fff3d6"/><path d="M0 150L80 80l60 60 50-40 110 70v30H0z" fill="#7c5e7e"/></svg>')}`;

/**
 * Asks for both modes in each theme and keeps those that lookSpec gives back unchanged. Where a
 * request for dark comes back as light, the theme appears once, so no screen is shown twice under
 * different names.
 */
const inThemes = (Object.keys(THEMES) as ThemeId[]).flatMap((theme) => {
  const modes = (['light', 'dark'] as ColorMode[]).filter((mode) => lookSpec({ theme, mode }).mode === mode);
  return modes.map((mode) => ({ theme, mode }));
});

const handwritten = { theme: 'hifi', font: 'Caveat' };

/**
 * The string is inserted as markup without escaping, so whatever reaches the nodes must be escaped
 * by render or come from fixed data like the one here.
 */
const screen = (device: string, look: WireframeLook, w: number) =>
  unsafeHTML(render({ nodes: signUp(w, picture) }, { device, theme: look, id: device, w }));

/**
 * Each call starts a lifetime of its own for the metrics listener. In the catalogue, groups
 * without items give an empty array, which flatMap drops, heading included. An item with a preset
 * passes its size and props to the tile, and the others pass undefined.
 */
export function template(refill: () => void): TemplateResult {
  const lifetime = new AbortController();
  const drawAnew = () => {
    // Aborting first takes the old listener away before refill can lead to another call of
    // template, which registers a new one. Without it the listeners would pile up, and one change
    // of metrics would cause several drawings.
    lifetime.abort();
    refill();
  };
  onMetrics(drawAnew, lifetime.signal);
  // Comes after the listener is registered, so a font that arrives early is not missed. The
  // promises are not awaited: the screens are drawn at once and drawn anew later.
  for (const spec of [...inThemes, handwritten]) void loadFont(look(spec).metricFont ?? '');
  // Only dark is named, so a theme's light version goes by the plain label.
  const label = ({ theme, mode }: { theme: ThemeId; mode: ColorMode }) => `${THEMES[theme].label}${mode === 'dark' ? ', dark' : ''}`;
  return html`<section class="gallery-family">
      <h2 class="qz-heading">One screen in every theme</h2>
      <div data-theme="light">${inThemes.map((spec) => html`<figure><figcaption>${label(spec)}</figcaption>${screen('phone', spec, 390)}</figure>`)}</div>
    </section>
    <section class="gallery-family">
      <h2 class="qz-heading">On other devices</h2>
      <div data-theme="light">
        ${screen('tablet', handwritten, 834)} ${screen('Kiosk-600x900', { theme: 'hifi', accent: '#0f766e' }, 600)}
        ${screen('desktop', 'outline', 1000)}
      </div>
    </section>
    <section class="gallery-family">
      <h2 class="qz-heading">On each platform</h2>
      <div data-theme="light">
        ${inThemes
          .filter(({ theme }) => ['outline', 'android', 'fluent', 'glass'].includes(theme))
          .map(
            (spec) =>
              html`<figure><figcaption>${label(spec)}</figcaption>${unsafeHTML(render({ nodes: platformNodes }, { device: 'phone', theme: spec, id: `platform-${spec.theme}-${spec.mode}` }))}</figure>`,
          )}
      </div>
    </section>
    ${catalog().flatMap(({ label, items }) =>
      items.length
        ? html`<section class="gallery-family">
            <h2 class="qz-heading">${label}</h2>
            <div data-theme="light">
              ${items.map(({ key, preset, label, w, h, props }) => html`<figure><figcaption>${label}</figcaption>${unsafeHTML(tile(key, 'outline', 160, 112, preset ? { w, h, props } : undefined))}</figure>`)}
            </div>
          </section>`
        : [],
    )}`;
}
