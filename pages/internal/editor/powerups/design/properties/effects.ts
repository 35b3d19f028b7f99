/*
 * Offers opacity and shadows for any selected element and, where all of them are texts, outline,
 * hollow letters, plate and echo. Settings are written for each element by itself, so one choice
 * can come to different sizes and colours within a selection. Shadows and echoes are stored as x
 * and y but edited as distance and direction: `offsetSliders` converts with `directionTo` when it
 * reads and with `offset` when it writes. `shadowPreset` and `shadowKind` belong together too,
 * since the kind is not stored but recognised from the numbers.
 */
import { nothing } from 'lit';
import { colorBox, dropDown, numberBox, slider, switchBox } from '#common/widgets/controls.ts';
import { type DesignElement, type DesignPage, type ElementOf, type ElementShadow, fillColor, hex6 } from '#contract/powerups/design.ts';
import type { TitledSection } from '../../stage/Sections.ts';
import { against } from '../themes/reading.ts';
import type { SelectionPart } from './SelectionPart.ts';
import { labelledControl } from './shapes.ts';

/**
 * `none` has no preset: `shadowPreset` gives undefined for it, and that removes the shadow.
 */
export const SHADOWS = { none: 'None', soft: 'Soft', lifted: 'Lifted', hard: 'Hard', glow: 'Glow' } as const;
export type ShadowKind = keyof typeof SHADOWS;

type Size = Pick<DesignPage, 'w' | 'h'>;
type Offset = Pick<ElementShadow, 'x' | 'y'>;

const wide = { width: 'wide' } as const;
const degrees = (value: number) => `${value}°`;

/** How large effects are on a page, against one of 1080. */
const measure = ({ w, h }: Size) => Math.max(0.25, Math.min(w, h) / 1080);

/** One of the ready-made shadows, in a size that suits the page; nothing for "none". */
export function shadowPreset(kind: string, element: DesignElement, page: Size): ElementShadow | undefined {
  // On a page of 540 by 960 the shorter side gives a factor of 0.5, so the blur of 24 becomes 12.
  const length = (units: number) => Math.round(units * measure(page));
  // The order is the preference: the colour of the letters, then the fill. Entries that do not
  // apply are false, and a glow without any usable colour takes the fixed yellow.
  const colors: readonly unknown[] = [
    'color' in element && element.type === 'text' && element.color,
    'fill' in element && fillColor(element.fill),
  ];
  const glow = colors.map(hex6).find(Boolean) ?? '#ffd400';
  // `shadowKind` tells these apart by their offset, blur and opacity. Changed numbers here have to
  // keep fitting its tests.
  const presets: Readonly<Record<string, ElementShadow>> = {
    soft: { x: 0, y: length(8), blur: length(24), color: '#000000', op: 0.22 },
    lifted: { x: 0, y: length(18), blur: length(48), color: '#000000', op: 0.32 },
    hard: { x: length(8), y: length(8), blur: 0, color: '#000000', op: 0.85 },
    glow: { x: 0, y: 0, blur: length(28), color: glow, op: 0.85 },
  };
  return presets[kind];
}

/** What a shadow that was changed by hand comes nearest to. */
export function shadowKind(shadow: ElementShadow | undefined): ShadowKind {
  if (!shadow) return 'none';
  // Has to come before the test of the blur: a shadow with neither offset nor blur counts as a
  // glow, not as hard.
  if (shadow.x === 0 && shadow.y === 0) return 'glow';
  if (shadow.blur === 0) return 'hard';
  // 0.27 lies halfway between the opacities of the two presets, 0.22 and 0.32.
  return shadow.op > 0.27 ? 'lifted' : 'soft';
}

/** The shape that the others lie on. */
export const backOf = (shapes: readonly ElementOf<'shape'>[]): ElementOf<'shape'> | undefined =>
  shapes.toSorted((one, other) => other.w * other.h - one.w * one.h)[0];

export function effectsSection(part: SelectionPart, page: Size, palette: readonly string[]): TitledSection {
  // The cast holds only where all elements are texts, so it is used behind `areTexts` alone.
  const texts = part as unknown as SelectionPart<ElementOf<'text'>>;
  const areTexts = part.elements.every(({ type }) => type === 'text');
  return [
    'effects',
    'Effects',
    [opacityControl(part), shadowControls(part, page, palette), areTexts ? letterEffects(texts, palette) : nothing],
  ];
}

export const opacityControl = (part: SelectionPart): unknown => {
  // Stored from 0 to 1 and shown in percent: 0.35 reads as 35. An element without `op` is fully
  // opaque.
  const opacity = part.property(
    ({ op = 1 }) => Math.round(op * 100),
    (share) => ({ op: share / 100 }),
  );
  return numberBox('Opacity %', opacity, { max: 100, step: 5, decimals: 0, typedUnit: '%', ...wide });
};

/** A ready-made shadow, and then each part of it. */
export function shadowControls(part: SelectionPart, page: Size, palette: readonly string[]): unknown {
  // Choosing a kind replaces the whole shadow, including what was set by hand. The preset is made
  // for each element, so every glow takes its own element's colour.
  const kind = part.property<ShadowKind>(
    ({ shadow }) => shadowKind(shadow),
    (kind, element) => ({ shadow: shadowPreset(kind, element, page) }),
  );
  // The first shadow found in the selection decides whether the detailed controls appear, and how
  // far the blur reaches.
  const [shadow] = part.elements.flatMap((element) => element.shadow ?? []);
  const strength = part.property(
    ({ shadow }) => Math.round((shadow?.op ?? 0.25) * 100),
    (share, { shadow }) => ({ shadow: { ...shadow, op: share / 100 } }),
  );
  // Limits grow with the page up to 200: 100 units are 100 on a page of 1080 and 200 on one of
  // 2160 or more.
  const farthest = (units: number) => Math.min(200, Math.round(units * measure(page)));
  // A stored blur beyond the usual limit stretches the slider, which could not show it otherwise.
  const blur = Math.max(Math.round(shadow?.blur ?? 0), farthest(120));
  return [
    labelledControl('Shadow', dropDown('Shadow', kind, SHADOWS, wide)),
    shadow
      ? [
          colorBox('Shadow colour', part.inner('shadow', 'color', '#000000'), { palette, ...wide }),
          offsetSliders(part, 'shadow', '', { usual: 90, least: 0, most: farthest(100) }),
          slider('Blur', part.inner('shadow', 'blur', 0), { max: blur, step: 1, toText: (value) => String(Math.round(value)) }),
          slider('Strength', strength, { min: 5, max: 100, step: 1, toText: (value) => `${value}%` }),
        ]
      : nothing,
  ];
}

function letterEffects(part: SelectionPart<ElementOf<'text'>>, palette: readonly string[]): unknown[] {
  // Switching off drops all settings of the effect, and switching on makes them anew from the
  // letters' size and colour; earlier changes by hand do not come back.
  const toggle = (key: 'stroke' | 'bg' | 'echo', make: (element: ElementOf<'text'>) => object) =>
    part.property(
      (element) => element[key] !== undefined,
      (isOn, element) => ({ [key]: isOn ? make(element) : undefined }),
    );
  // Details are offered as soon as one text has the effect, even if the switch stands for texts
  // that differ.
  const has = (key: 'stroke' | 'bg' | 'echo') => part.elements.some((element) => element[key]);
  const largest = Math.max(...part.elements.map(({ size }) => size));
  const hollow = part.property(
    (element) => element.hollow === true,
    (isOn) => ({ hollow: isOn || undefined }),
  );
  // 4% of the letters' size, but at least 1: size 100 gives 4, and size 10 would round to 0.
  const edge = (size: number) => Math.max(1, Math.round(size * 0.04));
  const outline = ({ color, size }: ElementOf<'text'>) => ({ color: against(color, '#ffffff', '#111111'), w: edge(size) });
  // The space and the corners follow the size of the letters: 60 gives a padding of 12 and a
  // radius of 6.
  const plate = ({ color, size }: ElementOf<'text'>) => ({
    color: against(color, '#ffe066', '#4338ca'),
    pad: Math.round(size * 0.2),
    radius: Math.round(size * 0.1),
  });
  // A new echo is an offset without a colour, so until one is picked the control shows the colour
  // of the letters.
  const echoColor = part.property(
    ({ echo, color }) => echo?.color ?? color,
    (color, { echo }) => ({ echo: { ...echo, color } }),
  );
  return [
    switchBox('Outline', toggle('stroke', outline), wide),
    has('stroke')
      ? [
          colorBox('Outline colour', part.inner('stroke', 'color', '#111111'), { palette }),
          numberBox('Weight', part.inner('stroke', 'w', 1), { min: 0.5, max: 1000, icon: 'border-style-2' }),
        ]
      : nothing,
    switchBox('Hollow', hollow, wide),
    switchBox('Plate', toggle('bg', plate), wide),
    has('bg')
      ? [
          colorBox('Plate colour', part.inner('bg', 'color', '#ffffff'), { palette, ...wide }),
          numberBox('Padding', part.inner('bg', 'pad', 0), { max: 1000, icon: 'box-padding' }),
          numberBox('Corner radius', part.inner('bg', 'radius', 0), { max: 10_000, icon: 'border-radius' }),
        ]
      : nothing,
    switchBox(
      'Echo',
      toggle('echo', ({ size }) => offset(Math.max(2, Math.round(0.06 * size)), 45)),
      wide,
    ),
    has('echo')
      ? [
          colorBox('Echo colour', echoColor, { palette, ...wide }),
          offsetSliders(part as unknown as SelectionPart, 'echo', 'Echo ', {
            usual: 45,
            least: 1,
            most: Math.max(Math.round(0.5 * largest), 10),
          }),
        ]
      : nothing,
  ];
}

/** `usual` is the direction of what lies right behind its element. */
function offsetSliders(
  part: SelectionPart,
  key: 'shadow' | 'echo',
  name: string,
  { usual, least, most }: Readonly<Record<'usual' | 'least' | 'most', number>>,
) {
  // An element without this effect reads as one that lies right behind, with no distance.
  const read = (element: DesignElement): Offset => (Reflect.get(element, key) as Offset | undefined) ?? { x: 0, y: 0 };
  const distanceOf = (element: DesignElement) => Math.hypot(read(element).x, read(element).y);
  const directionOf = (element: DesignElement) => directionTo(read(element), usual);
  // The new offset goes over the stored object, so that colour, blur and opacity stay.
  const put = (element: DesignElement, distance: number, direction: number) => ({
    [key]: { ...Object(Reflect.get(element, key)), ...offset(distance, direction) },
  });
  // The slider shows whole numbers, but each of the two writes uses the other measure unrounded.
  // Moving the distance therefore does not nudge the direction. At distance 0 the direction is
  // lost, and the next move starts from `usual`.
  const distance = part.property(
    (element) => Math.round(distanceOf(element)),
    (value, element) => put(element, value, directionOf(element)),
  );
  // 359.6 rounds to 360, which the slider does not have; the remainder makes it 0.
  const direction = part.property(
    (element) => Math.round(directionOf(element)) % 360,
    (value, element) => put(element, distanceOf(element), value),
  );
  const label = (text: string) => (name ? name + text.toLowerCase() : text);
  // The farthest of the selected elements still has to fit on the slider.
  const farthest = Math.max(most, ...part.elements.map((element) => Math.round(distanceOf(element))));
  return [
    slider(label('Distance'), distance, { min: least, max: farthest, step: 1, toText: String }),
    slider(label('Direction'), direction, { max: 359, step: 1, toText: degrees }),
  ];
}

/** The angle from the positive x axis towards the positive y axis: 90 points down. */
const directionTo = ({ x, y }: Offset, usual: number) => (x === 0 && y === 0 ? usual : ((Math.atan2(y, x) * 180) / Math.PI + 360) % 360);

/**
 * The inverse of `directionTo`. Distance 6 at 45 degrees gives 4.24 for both x and y, which reads
 * back as 6 and 45.
 */
function offset(distance: number, direction: number): Offset {
  const angle = (direction * Math.PI) / 180;
  // Rounding to hundredths clears the tiny remains of sine and cosine, so 90 degrees gives an x of
  // exactly 0. Adding 0 turns -0 into 0.
  const rounded = (length: number) => Math.round(length * 100) / 100 + 0;
  return { x: rounded(distance * Math.cos(angle)), y: rounded(distance * Math.sin(angle)) };
}
