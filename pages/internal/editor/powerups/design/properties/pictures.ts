/*
 * Builds three titled sections for selected pictures: outline and fit, border, and colour
 * adjustments. The controls read and write through the `SelectionPart` handed in, so no state is
 * kept here. A property that is absent reads as its default, such as `none` for the mask and the
 * filter or 0 for a slider.
 */
import { html, nothing } from 'lit';
import { dropDown, slider, switchBox } from '#common/widgets/controls.ts';
import type { ElementOf } from '#contract/powerups/design.ts';
import type { TitledSection } from '../../stage/Sections.ts';
import { SHAPES } from '../drawing/shapes.ts';
import type { SelectionPart } from './SelectionPart.ts';
import { borderSection, labelledControl, radiusControl } from './shapes.ts';

type Picture = ElementOf<'image'>;

/**
 * `rect` is left out because `none` already stands for that outline; with both, the list would
 * offer two entries for it.
 */
const masks = {
  none: 'Rectangle',
  ...Object.fromEntries(Object.entries(SHAPES).flatMap(([key, { label }]) => (key === 'rect' ? [] : [[key, label]]))),
};

export const filters = {
  none: 'Original',
  grayscale: 'Mono',
  noir: 'Noir',
  sepia: 'Sepia',
  warm: 'Warm',
  cool: 'Cool',
  vivid: 'Vivid',
  fade: 'Faded',
} as const;

const signed = (value: number) => (value > 0 ? `+${value}` : String(value));

/** `tools` are what else can be done to the picture. */
export function pictureSections(part: SelectionPart<Picture>, palette: readonly string[], tools: unknown): TitledSection[] {
  const isWhole = part.property(
    ({ fit }) => fit === 'contain',
    (isOn) => ({ fit: isOn ? 'contain' : undefined }),
  );
  const picture = [
    labelledControl('Shape', dropDown('Shape', part.choice<string>('mask', 'none'), masks, { width: 'wide' })),
    radiusControl(part),
    switchBox('Show all of it', isWhole, { width: 'wide' }),
    tools,
  ];
  return [['image', 'Picture', picture], borderSection(part, palette), adjustSection(part)];
}

function adjustSection(part: SelectionPart<Picture>): TitledSection {
  // A range that goes below zero shows its sign: a brightness of 10 reads "+10", while a blur of
  // 10 reads "10".
  const adjustment = (label: string, key: 'b' | 'c' | 's' | 'blur', min: number) =>
    slider(label, part.inner('adj', key, 0), { min, max: 100, step: 1, toText: min < 0 ? signed : String });
  // Writes the whole of `adj`, so the four sliders fall back to 0 together. The filter is a
  // property of its own and stays.
  const reset = () => part.field<unknown>('adj').write(undefined);
  const controls = [
    labelledControl('Filter', dropDown('Filter', part.choice<keyof typeof filters>('filter', 'none'), filters, { width: 'wide' })),
    adjustment('Brightness', 'b', -100),
    adjustment('Contrast', 'c', -100),
    adjustment('Saturation', 's', -100),
    adjustment('Blur', 'blur', 0),
    part.elements.some(({ adj }) => adj) ? html`<button type="button" class="qz-btn is-wide" @click=${reset}>Reset</button>` : nothing,
  ];
  return ['adjust', 'Adjust', controls];
}
