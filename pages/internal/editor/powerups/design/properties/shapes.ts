/*
 * Builds the panel sections for shapes, borders, lines and icons, and holds small controls that
 * the sections of pictures and texts use too. A section is a key, a title and a list of controls,
 * each bound to a `SelectionPart`, which reads a value from the selected elements and writes a
 * patch to them. Controls that would not apply give way to lit's `nothing`, so the lists have to
 * be built anew when the selection or its values change.
 */
import { html, nothing } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { type IconName, icon } from '#common/icons.ts';
import { choice, colorBox, dropDown, numberBox, type Property, slider } from '#common/widgets/controls.ts';
import { type DesignElement, type DesignFill, type ElementOf, LINE_STYLES } from '#contract/powerups/design.ts';
import { openIconGrid } from '../../stage/open-icon-grid.ts';
import type { TitledSection } from '../../stage/Sections.ts';
import { findIcons, getIcons, iconElementSvg } from '../drawing/icons.ts';
import { SHAPES } from '../drawing/shapes.ts';
import { fillControls } from './fill-controls.ts';
import type { SelectionPart } from './SelectionPart.ts';

const wide = { width: 'wide' } as const;

const shapeNames = Object.fromEntries(Object.entries(SHAPES).map(([key, { label }]) => [key, label]));
const dashes = { solid: 'Solid', dashed: 'Dashed', dotted: 'Dotted' } as const;
const borders = { none: 'None', ...dashes } as const;
/**
 * Offered as soon as one picture is selected, also together with shapes, since pictures take no
 * dashes.
 */
const pictureBorders = { none: 'None', solid: 'Solid' } as const;
const CAPS = {
  none: 'None',
  arrow: 'Arrow',
  open: 'Open arrow',
  diamond: 'Diamond',
  bar: 'Bar',
  circle: 'Circle',
  round: 'Round',
} as const;

/** The control for the corner radius of shapes and pictures alike; nothing where one of them has no corners. */
export const radiusControl = (part: SelectionPart<ElementOf<'shape'> | ElementOf<'image'>>): unknown =>
  part.elements.every(hasCorners)
    ? numberBox('Corner radius', part.field('radius', 0), { max: 2000, step: 2, icon: 'border-radius', ...wide })
    : nothing;

/**
 * A picture without a mask is a rectangle and has corners; one masked as a circle has none. A
 * shape has to say `rect` itself.
 */
export const hasCorners = (element: DesignElement): element is ElementOf<'shape'> | ElementOf<'image'> =>
  element.type === 'shape' ? element.shape === 'rect' : element.type === 'image' && (!element.mask || element.mask === 'rect');

/** The properties of shapes, without the radius where pictures are selected too. */
export function shapeSections(part: SelectionPart<ElementOf<'shape'>>, palette: readonly string[], hasRadius = true): TitledSection[] {
  const controls = [
    dropDown('Shape', part.field<string>('shape'), shapeNames, wide),
    fillControls('Fill', part.field<DesignFill>('fill'), { palette }),
    hasRadius ? radiusControl(part) : nothing,
  ];
  return [['shape', 'Shape', controls], borderSection(part, palette)];
}

/** The properties of a border. A picture has no other than a solid one. */
export function borderSection<Element extends ElementOf<'shape'> | ElementOf<'image'>>(
  part: SelectionPart<Element>,
  palette: readonly string[],
): TitledSection {
  // One picture among shapes is enough to narrow the choice to styles that suit both.
  const isPicture = part.elements.some(({ type }) => type === 'image');
  // Whether there is a border depends on `stroke` alone; `dash` just refines it. A stroke that
  // exists is kept, otherwise a picture starts with white and a shape with near black. So "dashed"
  // on a bare shape gives a stroke of #111111 and a dash of `dashed`, and "solid" afterwards
  // clears the dash. "None" clears the stroke and leaves the dash out of the patch.
  const style = part.property<keyof typeof borders>(
    (element) => (element.stroke ? ('dash' in element && element.dash) || 'solid' : 'none'),
    (dash, { type, stroke }) => ({
      stroke: dash === 'none' ? undefined : (stroke ?? (type === 'image' ? '#ffffff' : '#111111')),
      ...(type === 'shape' && dash !== 'none' && { dash: dash === 'solid' ? undefined : dash }),
    }),
  );
  // One element with a border brings up weight and colour for the whole selection.
  const hasBorder = part.elements.some(({ stroke }) => stroke);
  const controls = [
    choice('Style', style, (isPicture ? pictureBorders : borders) as typeof borders, wide),
    hasBorder
      ? [
          numberBox('Weight', part.field('sw', 2), { min: 0.5, max: 200, icon: 'border-style-2' }),
          colorBox('Border colour', part.field<string>('stroke'), { palette }),
        ]
      : nothing,
  ];
  return ['border', 'Border', controls];
}

export function lineSections(
  part: SelectionPart<ElementOf<'line'>>,
  palette: readonly string[],
  detach: (ids: readonly string[]) => void,
): TitledSection[] {
  const { elements } = part;
  const dash = part.choice<keyof typeof dashes>('dash', 'solid');
  // The bend is offered when no straight line is among the selected ones, as it would have no
  // effect there.
  const isBent = elements.every(({ style }) => style === 'curve' || style === 'elbow');
  // One joined end is enough. Lines that are free at both ends are left out of the ids that
  // `detach` gets.
  const joined = elements.filter(({ from, to }) => from || to).map(({ id }) => id);
  const controls = [
    colorBox('Colour', part.field<string>('color'), { palette }),
    numberBox('Weight', part.field<number>('sw'), { min: 0.5, max: 200, icon: 'line' }),
    choice('Style', dash, dashes, wide),
    labelledControl('Path', dropDown('Path', part.choice<keyof typeof LINE_STYLES>('style', 'straight'), LINE_STYLES, wide)),
    isBent ? slider('Bend', part.field('bend', 30), { min: -100, max: 100, step: 1, toText: String }) : nothing,
    labelledControl('Start', dropDown('Start', part.choice<keyof typeof CAPS>('cap1', 'none'), CAPS, wide), false),
    labelledControl('End', dropDown('End', part.choice<keyof typeof CAPS>('cap2', 'none'), CAPS, wide), false),
    joined.length > 0
      ? [
          html`<p class="qz-quiet is-wide">Joined: it follows the two elements it connects.</p>`,
          wideButton('Detach', () => detach(joined), 'unlink'),
        ]
      : nothing,
  ];
  return [['line', 'Line', controls]];
}

const plates = { none: 'None', circle: 'Circle', rounded: 'Square' } as const;

/** Shows an icon by its name, and lets the user exchange it for another one. */
function iconField({ value, write }: Property<string>): unknown {
  // Draws the bare `glyph` with the name put in, both for the button and for the cells of the
  // grid.
  const face = (name: string) =>
    unsafeHTML(`<svg viewBox="0 0 20 20" width="20" height="20">${iconElementSvg({ ...glyph, icon: name })}</svg>`);
  // `currentTarget` is taken out before the await, because the browser clears it once the event
  // has been dispatched, and the grid needs the button as its anchor.
  const open = async ({ currentTarget }: Event) => {
    await getIcons();
    openIconGrid(currentTarget as HTMLElement, { find: findIcons, face, present: value, take: write });
  };
  // Without a common value there is no icon to draw, and the button says "Mixed". A name such as
  // `arrow-left` reads "arrow left".
  return html`<button type="button" class="qz-field is-wide" aria-label="Exchange the icon" aria-haspopup="dialog" @click=${open}>
    ${value ? face(value) : nothing}<span class="qz-grow qz-clip">${value?.replaceAll('-', ' ') ?? 'Mixed'}</span>${icon('chevron-down')}
  </button>`;
}

/**
 * A stand for drawing an icon outside the page: its box of 20 matches the view box in `face`, and
 * `currentColor` takes on the colour of the text around it. It may stand below `iconField`, which
 * reads it only when called.
 */
const glyph = { id: '', type: 'icon', x: 0, y: 0, w: 20, h: 20, color: 'currentColor' } as const;

export function iconSections(part: SelectionPart<ElementOf<'icon'>>, palette: readonly string[]): TitledSection[] {
  // The order of the spread matters: the grey is a default that an existing `bg` overrides, and
  // the new shape comes last to win over the old one. A red circle that becomes `rounded` stays
  // red; an icon without a plate gets a grey one.
  const plate = part.property<keyof typeof plates>(
    ({ bg }) => (bg?.shape as 'circle' | undefined) ?? 'none',
    (shape, { bg }) => ({ bg: shape === 'none' ? undefined : { color: '#e5e7eb', ...bg, shape } }),
  );
  const controls = [
    iconField(part.field<string>('icon')),
    colorBox('Colour', part.field<string>('color'), { palette }),
    numberBox('Weight', part.field('sw', 2), { min: 0.25, max: 4, step: 0.25, icon: 'line' }),
    labelledControl('Plate', choice('Plate', plate, plates, wide)),
    part.elements.some(({ bg }) => bg) ? colorBox('Plate colour', part.inner('bg', 'color', '#e5e7eb'), { palette, ...wide }) : nothing,
  ];
  return [['icon', 'Icon', controls]];
}

/** A button as wide as the panel. */
export const wideButton = (label: string, press: () => unknown, sign?: IconName): unknown =>
  html`<button type="button" class="qz-btn is-wide" @click=${press}>${sign && icon(sign)}${label}</button>`;

/** A control below its name. */
export const labelledControl = (label: string, control: unknown, isWide = true): unknown =>
  html`<div class="qz-label ${isWide ? 'is-wide' : ''}">${label}${control}</div>`;
