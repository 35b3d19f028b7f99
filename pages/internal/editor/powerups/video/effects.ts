/*
 * Gives each effect key of the design contract the label that users read. `satisfies` holds these
 * records against the contract's lists of effects, so a key without a label, or a label for an
 * unknown key, fails the type check, while `as const` keeps the exact keys and words in the types.
 */
import type { ANIM, CameraMove } from '#contract/powerups/design.ts';

// What users call the effects.

type Names<Effects extends readonly string[]> = Readonly<Record<Effects[number], string>>;

export const TEXT_ENTRANCES = {
  type: 'Typed',
  letters: 'Letter by letter',
  words: 'Word by word',
  track: 'Letters closing up',
} as const satisfies Partial<Names<typeof ANIM.enter>>;

/**
 * Together with `TEXT_ENTRANCES` this names each entrance once. The keys of that record are left
 * out of the type here, so one that is in both or in neither fails the type check.
 */
export const ENTRANCES = {
  none: 'None',
  fade: 'Fade',
  rise: 'Rise',
  drop: 'Drop',
  'slide-left': 'From the left',
  'slide-right': 'From the right',
  zoom: 'Zoom',
  pop: 'Pop',
  flip: 'Flip',
  blur: 'Out of a blur',
  iris: 'Circle',
  wipe: 'Wipe',
  mask: 'From behind an edge',
  bar: 'Colour bar',
  draw: 'Drawn',
  count: 'Counting up',
} as const satisfies { none: string } & Omit<Names<typeof ANIM.enter>, keyof typeof TEXT_ENTRANCES>;

export const EMPHASES = {
  none: 'Rest',
  drift: 'Drift',
  float: 'Float',
  pulse: 'Pulse',
  spin: 'Spin',
  wiggle: 'Wiggle',
  bounce: 'Bounce',
} as const satisfies { none: string } & Names<typeof ANIM.emph>;

export const EXITS = {
  none: 'None',
  fade: 'Fade',
  rise: 'Rise',
  drop: 'Drop',
  'slide-left': 'Slide to the left',
  'slide-right': 'Slide to the right',
  zoom: 'Zoom',
  pop: 'Pop',
  blur: 'Into a blur',
  iris: 'Circle',
  wipe: 'Wipe',
} as const satisfies { none: string } & Names<typeof ANIM.exit>;

/**
 * No `none` is added to the type here, unlike above: the cut is itself one of the transitions in
 * `ANIM.trans`.
 */
export const TRANSITIONS = {
  none: 'Cut',
  fade: 'Fade',
  slide: 'Slide',
  zoom: 'Zoom',
  circle: 'Circle',
  split: 'Split',
  whip: 'Whip',
  blocks: 'Colour blocks',
  flash: 'Flash',
  morph: 'Morph',
} as const satisfies Names<typeof ANIM.trans>;

export const EASES = { smooth: 'Smooth', snappy: 'Snappy', bouncy: 'Bouncy', linear: 'Even' } as const satisfies Names<typeof ANIM.ease>;

export const MOVES = {
  none: 'Still',
  'push-in': 'Moves closer',
  'push-out': 'Moves away',
  'pan-left': 'Pans to the left',
  'pan-right': 'Pans to the right',
} as const satisfies { none: string } & Record<CameraMove['fx'], string>;
