/*
 * Builds the starting videos, each a list of short scenes written in a compact form. The video
 * function turns every scene into a page of the document, copies the common size onto it and
 * numbers pages and elements. The elements come from the same helpers as the designs, and comes
 * adds the animation with which one enters. That animation is an ordinary extra field, so it is
 * spread in beside weight, radius or alignment without touching them.
 */
import {
  boldWords,
  centred,
  coral,
  cream,
  leaf,
  night,
  pillElements,
  rectElement,
  slotFor,
  sun,
  type TemplateElement,
  wordsElement,
} from './designs.ts';
import type { StartingFrameTemplate } from './index.ts';

/**
 * This is the form for writing scenes, not the one that is stored. The video function takes out
 * trans, cam and els to reshape them and spreads what is left, bg and dur, onto the page as it is.
 * A new plain field would reach the page with no further code, but one that needs another form has
 * to be taken out there too. The spread comes after id, w and h, so a field with one of those
 * names would replace the common value.
 */
interface Scene {
  readonly bg: string;
  /** In seconds. */
  readonly dur: number;
  /** How it comes in. */
  readonly trans?: string;
  /**
   * The name of an effect, stored as an object: 'push-in' becomes { fx: 'push-in' }. Where it is
   * left out, the page has no cam key at all, since spreading undefined adds nothing. The same
   * holds for trans, which the first scene of each video here leaves out.
   */
  readonly cam?: string;
  /**
   * Flattened by one level and then numbered with scene and place, both from zero: the third
   * element of the second scene is s1e2. A pill takes no extra fields, so the scenes map over its
   * two parts and give both the same animation; with it on one part alone, ground and word would
   * come in apart.
   */
  readonly els: readonly (TemplateElement | readonly TemplateElement[])[];
}

/** All scenes have the size of the first. */
const video = (
  [category, group]: readonly [category: string, group: string],
  [slug, name, tags]: readonly [slug: string, name: string, tags: string],
  [w, h]: readonly [w: number, h: number],
  scenes: readonly Scene[],
): StartingFrameTemplate => ({
  frame: 'videomaker',
  slug,
  name,
  category,
  group,
  tags,
  page: {
    w,
    h,
    title: name,
    doc: {
      pages: scenes.map(({ trans, cam, els, ...scene }, index) => ({
        id: `s${index}`,
        w,
        h,
        ...scene,
        ...(trans && { trans: { fx: trans } }),
        ...(cam && { cam: { fx: cam } }),
        els: els.flat().map((element, at) => ({ id: `s${index}e${at}`, ...element })),
      })),
    },
  },
});

/** Comes in after so many seconds. */
const comes = (fx: string, at = 0, dur = 0.6) => ({ anim: { in: { fx, at, dur, ease: 'snappy' } } });

/**
 * Used by the videos alone. The designs write the same colour out, so a change here does not reach
 * them.
 */
const white = '#ffffff';

/**
 * An entrance is over after its start plus its length, and that sum should stay below the dur of
 * the scene. The title of the first video starts at 0.4 and takes 0.8, so it stands at 1.2 of 3
 * seconds; the counted figures near the end need 0.1 + 1.4 = 1.5 of 3. Rows that are mapped and
 * spread become one scene each: the tips are scenes s1 to s3 after the title s0, and the durations
 * add up to 2.5 + 3 × 3 = 11.5 seconds.
 */
export const videos: readonly StartingFrameTemplate[] = [
  video(
    ['stories', 'Upright'],
    ['garden-concert', 'Invitation', 'event concert story party'],
    [1080, 1920],
    [
      {
        bg: night,
        dur: 3,
        cam: 'push-in',
        els: [
          rectElement([-160, 260, 1000, 1000], coral, { shape: 'ellipse', ...comes('pop', 0) }),
          rectElement([520, 860, 720, 720], sun, { shape: 'ellipse', ...comes('pop', 0.2) }),
          wordsElement('Songs\nin the\ngarden', [90, 420, 900], 210, white, { ...boldWords, ...comes('mask', 0.4, 0.8) }),
        ],
      },
      {
        bg: leaf,
        dur: 3,
        trans: 'slide',
        els: [
          slotFor([90, 160, 900, 900], { radius: 48, ...comes('zoom', 0.1, 0.7) }),
          wordsElement('Saturday,\n8 pm', [90, 1160, 900], 150, white, { ...boldWords, ...comes('rise', 0.4) }),
          wordsElement('Old orchard, gate 2', [90, 1520, 900], 60, '#d8f3e6', comes('rise', 0.7)),
        ],
      },
      {
        bg: sun,
        dur: 3,
        trans: 'circle',
        els: [
          wordsElement('Bring\na blanket.', [90, 620, 900], 180, night, { ...boldWords, ...comes('words', 0.1, 0.8) }),
          pillElements('Tell me you come', [90, 1120, 620, 120], night, white).map((each) => ({ ...each, ...comes('pop', 0.9) })),
        ],
      },
    ],
  ),
  video(
    ['stories', 'Square'],
    ['three-tips', 'Three tips', 'advice list howto post'],
    [1080, 1080],
    [
      {
        bg: coral,
        dur: 2.5,
        els: [
          rectElement([620, -180, 640, 640], sun, { shape: 'ellipse', ...comes('pop') }),
          wordsElement('Three tips\nfor calm\nmornings', [90, 400, 900], 150, white, { ...boldWords, ...comes('mask', 0.3, 0.8) }),
        ],
      },
      ...[
        ['1', 'Lay out your clothes\nthe evening before', cream, leaf],
        ['2', 'Leave the phone\nin another room', cream, coral],
        ['3', 'Go outside\nfor five minutes', cream, night],
      ].map(([number = '', text = '', bg = '', color = '']) => ({
        bg,
        dur: 3,
        trans: 'slide',
        els: [
          wordsElement(number, [90, 110, 400], 380, color, { ...boldWords, ...comes('pop', 0.1) }),
          wordsElement(text, [90, 640, 900], 88, night, { weight: 700, lh: 1.2, ...comes('rise', 0.4) }),
        ],
      })),
    ],
  ),
  video(
    ['news', 'Wide'],
    ['something-new', 'Something new', 'product launch announcement teaser'],
    [1920, 1080],
    [
      {
        bg: night,
        dur: 2.5,
        els: [
          wordsElement('Something new\nis coming', [160, 340, 1600], 190, white, { ...boldWords, ...centred, ...comes('blur', 0.1, 1) }),
        ],
      },
      {
        bg: cream,
        dur: 4,
        trans: 'split',
        cam: 'push-in',
        els: [
          slotFor([960, 120, 820, 840], { radius: 48, ...comes('slide-right', 0.1, 0.7) }),
          wordsElement('Say what\nit does', [140, 300, 760], 140, night, { ...boldWords, ...comes('mask', 0.3, 0.7) }),
          wordsElement('One sentence about who it helps, and how.', [140, 660, 720], 50, night, comes('rise', 0.7)),
        ],
      },
      {
        bg: leaf,
        dur: 3,
        trans: 'slide',
        els: [
          wordsElement('From 12 March', [160, 320, 1600], 190, white, { ...boldWords, ...centred, ...comes('rise', 0.1) }),
          pillElements('example.com', [710, 640, 500, 120], sun, night).map((each) => ({ ...each, ...comes('pop', 0.6) })),
        ],
      },
    ],
  ),
  video(
    ['news', 'Wide'],
    ['month-in-numbers', 'Month in numbers', 'results figures report team'],
    [1920, 1080],
    [
      {
        bg: leaf,
        dur: 2.5,
        els: [
          rectElement([1320, 240, 900, 900], sun, { shape: 'ellipse', ...comes('pop') }),
          wordsElement('Our month\nin numbers', [140, 360, 1200], 180, white, { ...boldWords, ...comes('mask', 0.3, 0.8) }),
        ],
      },
      ...[
        ['1240', 'new members', night, sun],
        ['86 %', 'would tell a friend', coral, white],
      ].map(([figure = '', label = '', bg = '', color = '']) => ({
        bg,
        dur: 3,
        trans: 'slide',
        els: [
          wordsElement(figure, [160, 260, 1600], 400, color, { ...boldWords, ...centred, ...comes('count', 0.1, 1.4) }),
          wordsElement(label, [160, 740, 1600], 84, white, { weight: 600, ...centred, ...comes('rise', 0.8) }),
        ],
      })),
      {
        bg: cream,
        dur: 2.5,
        trans: 'circle',
        els: [
          wordsElement('Thank you.', [160, 380, 1600], 220, night, { ...boldWords, ...centred, ...comes('letters', 0.1, 0.8) }),
          wordsElement('See you next month', [160, 680, 1600], 64, leaf, { ...centred, ...comes('rise', 0.7) }),
        ],
      },
    ],
  ),
];
