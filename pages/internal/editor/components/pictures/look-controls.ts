/*
 * Lets the user choose a picture's look from small previews and sliders. The stored text of the
 * first picture is parsed to show the present state, and each choice merges one changed key into
 * the look of every picture that is edited, then stores it as text again.
 */
import { html } from 'lit';
import { slider } from '#common/widgets/controls.ts';
import { inlineStyle } from '../base/kind.ts';
import type { Settings } from '../base/Settings.ts';
import { type Fx, fxFilter, fxMask, parseFx } from './looks.ts';
import type { QZ_ImageComp } from './QZ_ImageComp.ts';

/**
 * The keys are names in FX_FILTERS, as those of the masks below are in FX_MASKS. The empty key
 * takes the setting away.
 */
const grades = { '': 'Original', grayscale: 'Mono', noir: 'Noir', sepia: 'Sepia', vivid: 'Vivid', fade: 'Faded' } as const satisfies Record<
  string,
  string
>;
const masks = {
  '': 'Rectangle',
  ellipse: 'Ellipse',
  triangle: 'Triangle',
  diamond: 'Diamond',
  pentagon: 'Pentagon',
  hexagon: 'Hexagon',
  octagon: 'Octagon',
  star: 'Star',
};

const signed = (value: number) => (value > 0 ? `+${value}` : String(value));

/** Colour grades and masks, each with the picture itself as its preview, and three sliders. */
export function lookControls(holder: Settings<QZ_ImageComp>, image: QZ_ImageComp): unknown[] {
  const fx = parseFx(image.fx) ?? {};
  const assign = (changes: Fx) => (each: QZ_ImageComp) => {
    // Empty and zero values are dropped, so a look with nothing set is stored as an empty string.
    // From sepia with a star, choosing Original leaves the star alone, and Rectangle then leaves
    // ''.
    const next = Object.entries({ ...parseFx(each.fx), ...changes }).filter(([, value]) => value);
    each.fx = next.length > 0 ? JSON.stringify(Object.fromEntries(next)) : '';
  };
  const choice = (key: 'f' | 'm', name: string, label: string) => {
    // The other settings stay in the preview, so it shows what a press would give.
    const shown = { ...fx, [key]: name };
    const style = inlineStyle({ filter: fxFilter(shown) || undefined, clipPath: fxMask(shown) });
    return html`<button type="button" class="image-look" aria-label=${label} title=${label} aria-pressed=${(fx[key] ?? '') === name}
      @click=${() => holder.edit(assign({ [key]: name }))}><img alt="" src=${image.shownAddress} style=${style} /></button>`;
  };
  const adjustment = (label: string, key: 's' | 'b' | 'c') =>
    slider(
      label,
      {
        value: fx[key] ?? 0,
        write: (value: number) => holder.edit(assign({ [key]: value })),
        preview: (value: number) => holder.preview(assign({ [key]: value })),
      },
      { min: -100, max: 100, step: 1, toText: signed },
    );
  const all = (key: 'f' | 'm', label: string, names: Readonly<Record<string, string>>) =>
    html`<div class="image-looks is-wide" role="group" aria-label=${label}>${Object.entries(names).map(([name, each]) => choice(key, name, each))}</div>`;
  return [
    all('f', 'Colour grade', grades),
    adjustment('Saturation', 's'),
    adjustment('Brightness', 'b'),
    adjustment('Contrast', 'c'),
    all('m', 'Mask', masks),
  ];
}
