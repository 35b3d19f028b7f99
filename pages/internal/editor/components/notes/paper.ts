import type { TemplateResult } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { hexToRGB } from '#common/utils/colours.ts';
import { border, corners, cutBox, fill, html, inlineStyle, type QZ_Component, wholeBox } from '../base/kind.ts';
import type { Fill, Shadow } from '../base/properties.ts';

/** The colours of notes; the first eight are at hand in the toolbars of notes and boards. */
export const notePalette = [
  ...['#FFF8C4', '#FFE6C7', '#FFD6D6', '#F3D9FF', '#D6E4FF', '#C9F0F7', '#DEF7C4', '#ECEFF4'],
  ...['#F7D9D2', '#F9E7CE', '#EFF3D2', '#D7EBD8', '#D2E7E9', '#D9E0EC', '#E4DCEC', '#F0E1E8'],
  ...['#FFE976', '#FFC98A', '#FFAFAF', '#DFAEFF', '#A9C4FF', '#8FE0EF', '#BCEE8E', '#CFD6E0'],
];

export const noteShadow = 'custom::0::5::5::0::#000000::0.2';

export const paperFill = (color = '#FFF8C4'): Fill => fill({ fillColors: [color, color] });

export const paperEdge = () => ({ ...border({ borderType: 'none' }), ...corners({ borderRadius: 2 }) });

/** A sheet with its text. With a folded corner the shadow follows what is left of it. */
export function notePaper(note: QZ_Component & Fill & Shadow, isFolded: boolean, own: StyleInfo = {}): TemplateResult {
  const shadow = shadowOf(note.shadowType);
  const corner = Math.min(24, note.width / 4, note.height / 4);
  const cut = `calc(100% - ${corner}px)`;
  const sheet = isFolded
    ? { boxShadow: 'none', clipPath: `polygon(0 0, 100% 0, 100% ${cut}, ${cut} 100%, 0 100%)` }
    : { boxShadow: shadow ?? 'none' };
  const flap = inlineStyle({
    position: 'absolute',
    right: 0,
    bottom: 0,
    width: `${corner}px`,
    height: `${corner}px`,
    background: darkenColor(hexToRGB(note.fillColors[0], note.fillAlpha)),
    clipPath: 'polygon(0 0, 100% 0, 0 100%)',
  });
  return html`<div class="note-paper" style=${inlineStyle(wholeBox, { filter: isFolded && shadow ? `drop-shadow(${shadow})` : 'none' })}>
    ${cutBox(note, { overflowWrap: 'break-word', ...own, ...sheet })}${isFolded ? html`<i style=${flap}></i>` : ''}
  </div>`;
}

const presets = new Map(Object.entries({ all: '0 0', top: '0 -5px', right: '5px 0', bottom: '0 5px', left: '-5px 0' }));

/** The shadow of paper, which has no spread, for a box or a filter. */
export function shadowOf(shadowType: string): string | undefined {
  if (!shadowType.includes('custom')) return presets.has(shadowType) ? `${presets.get(shadowType)} 5px #333` : undefined;
  const [, x, y, blur, , colour, opacity] = shadowType.split('::');
  return opacity === undefined ? undefined : `${hexToRGB(colour, Number(opacity))} ${x}px ${y}px ${blur}px`;
}

/** The darker shade of an rgb() or rgba() text; any other text comes back as it is. */
export function darkenColor(colour: string): string {
  const [, red, green, blue, alpha = 1] = /^rgba?\((\d+), *(\d+), *(\d+)(?:, *([\d.]+))?\)$/.exec(colour) ?? [];
  if (red === undefined) return colour;
  return `rgba(${[red, green, blue].map((part) => Math.max(0, Number(part) - 20)).join(', ')}, ${alpha})`;
}
