/*
 * Builds the ready-made captions for the lower part of a video: name bars, a location, a handle, a
 * subtitle and a news ticker. Most are drawn with `mi` in lengths of their own from an upper left
 * corner at 0, 0, and `family` scales the finished elements to the scene. The subtitle and the
 * ticker use `pi`, because they hold to a place in the scene and so have to work out their own
 * pixels. The colours come from `look`, which picks them by the scene's ground when the piece is
 * placed.
 */
import type { LibraryPiece } from '../../design/library/builders.ts';
import { family } from './pieces.ts';
import { body, GREY, HL, HOT, I, IN, MASK, NIGHT, ON, PAPER, POP, RED, S, SHADOW, T, txt } from './words.ts';

/**
 * With a factor of 1.15 a scene of 1920 by 1080 gives a scale of 0.9 * 1.15 = 1.035, so a bar 600
 * wide becomes 621 pixels.
 */
const { mi, pi } = family(1.15);
const centred = { align: 'center' } as const;
const [person, job] = ['Maya Lind', 'Product designer'];

/**
 * An extent of 0 leaves the width out of the scale. That works as long as a piece stays below
 * about 1043 units (1080 / 1.035), which then fit even the shorter side. The widest here ends at
 * 770; a wider one needs its extent given.
 */
export const lowerThirdPieces: readonly LibraryPiece[] = [
  mi('lower-bar', 'Two bars', 'lb', 0, ({ dk, acc }) => {
    // The bar takes the opposite of the scene's ground, and the letters the opposite of the bar,
    // so both stand out on dark and on light.
    const [ground, letters] = dk ? [PAPER, NIGHT] : [NIGHT, PAPER];
    return [
      S('rect', 0, 0, 600, 120, ground, IN('wipe', 0, 0.5, 'snappy')),
      HL(person, 70, letters, 40, 22, 540, MASK(0.25, 0.5)),
      S('rect', 0, 120, 400, 70, acc, IN('wipe', 0.15, 0.5, 'snappy')),
      T('DESIGNER', 32, 800, PAPER, 40, 137, 340, { ls: 0.12, ...MASK(0.35, 0.5) }),
    ];
  }),
  mi('lower-accent', 'Accent line', 'la', 0, ({ ink, sub, acc }) => [
    S('rect', 0, 0, 14, 170, acc, { radius: 7, ...MASK(0.05, 0.5) }),
    HL(person, 80, ink, 46, 2, 700, IN('wipe', 0.2, 0.6, 'snappy')),
    T(job, 42, 600, sub, 46, 102, 700, IN('wipe', 0.32, 0.6, 'snappy')),
  ]),
  mi('lower-twotone', 'Number and name', 'lt', 0, ({ acc }) => [
    S('rect', 0, 0, 160, 160, acc, POP(0.05, 0.4)),
    HL('07', 76, PAPER, 0, 39, 160, { ...centred, ...POP(0.05, 0.4) }),
    S('rect', 160, 0, 560, 160, PAPER, { ...SHADOW, ...IN('wipe', 0.15, 0.5, 'snappy') }),
    HL(person, 60, NIGHT, 200, 28, 500, MASK(0.3, 0.5)),
    T(job, 36, 600, GREY, 200, 96, 500, MASK(0.4, 0.5)),
  ]),
  mi('lower-pill', 'Web address', 'lp', 0, ({ acc }) => [
    S('rect', 0, 0, 740, 116, PAPER, { radius: 58, ...SHADOW, ...POP(0.05, 0.5) }),
    I('link', 18, 18, 80, PAPER, { ...ON('circle', acc), ...POP(0.2, 0.4) }),
    T('example.com/hello', 48, 800, NIGHT, 130, 28, 580, IN('type', 0.4, 0.9, 'linear')),
  ]),
  mi('lower-tag', 'Name tag', 'lg', 0, () => [
    S('rect', 0, 0, 660, 116, PAPER, { radius: 58, ...SHADOW, ...POP(0.05, 0.5) }),
    S('ellipse', 16, 16, 84, 84, HOT, POP(0.15, 0.4)),
    HL('M', 52, PAPER, 16, 30, 84, { ...centred, ...POP(0.15, 0.4) }),
    T(`${person} · Design`, 46, 800, NIGHT, 126, 30, 520, MASK(0.3, 0.5)),
  ]),
  mi('lower-location', 'Location', 'll', 0, ({ dk, ink, sub, acc }) => [
    S('ellipse', 30, 150, 90, 22, dk ? 'rgba(255,255,255,0.18)' : 'rgba(13,16,23,0.18)', POP(0.3, 0.4)),
    I('map-pin', 0, 0, 150, acc, IN('drop', 0.05, 0.6, 'bouncy')),
    HL('Lisbon', 100, ink, 170, 4, 600, MASK(0.3)),
    T('PORTUGAL', 36, 800, sub, 172, 112, 600, { ls: 0.2, ...MASK(0.42, 0.5) }),
  ]),
  mi('lower-handle', 'Handle', 'lh', 0, ({ acc }) => [
    S('rect', 62, 16, 520, 92, PAPER, { radius: 46, ...SHADOW, ...IN('wipe', 0.2, 0.5, 'snappy') }),
    I('at-sign', 0, 0, 124, PAPER, { ...ON('circle', acc), ...POP(0.05) }),
    HL('yourhandle', 56, NIGHT, 150, 32, 420, MASK(0.4, 0.5)),
  ]),
  pi('lower-subtitle', 'Subtitle', '', (scene, z) => [
    txt(scene, 'This is how it began.', 0, 700, {
      size: z(48),
      x: Math.round(0.15 * scene.w),
      y: Math.round(0.83 * scene.h),
      name: 'Subtitle',
      bg: { color: 'rgba(8,10,16,0.82)', pad: z(22), radius: z(16) },
      ...IN('fade', 0.2, 0.4),
    }),
  ]),
  pi('lower-news', 'News ticker', 'ln', ({ w, h }, z, colors) => {
    // What `pi` builds isn't scaled afterwards, so every fixed length has to go through `z`. At
    // 1920 by 1080 these are 114 and 228.
    const [height, label] = [z(110), z(220)];
    // Measured up from the lower edge: 1080 - 114 - 52 = 914.
    const y = h - height - z(50);
    // Both texts share one top, 28 units above the middle of the bar: 914 + 57 - 29 = 942. The red
    // label and its word share `slide`, so they move in as one.
    const [middle, slide] = [y + Math.round(height / 2 - z(28)), IN('slide-left', 0.2, 0.4, 'snappy')];
    return [
      S('rect', 0, y, w, height, body(colors), { name: 'Ticker', ...IN('wipe', 0, 0.5, 'snappy') }),
      S('rect', 0, y, label, height, RED, slide),
      HL('LIVE', z(52), PAPER, 0, middle, label, { ...centred, ...slide }),
      T('Your headline goes here', z(46), 800, PAPER, label + z(40), middle, w - label - z(80), IN('type', 0.5, 1.6, 'linear')),
    ];
  }),
];
