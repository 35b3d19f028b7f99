/*
 * Builds the starting pages for the design frame as plain data, made once when the module loads.
 * Small helpers turn tuples of numbers into text, shape and image objects, and design flattens and
 * numbers these and wraps them in a template record. Each helper spreads its extra fields last, so
 * a caller can replace a default as well as add to it. The video templates use the same helpers
 * and colours, so a changed default shows in both.
 */
import type { StartingFrameTemplate } from './index.ts';

/**
 * Counted from the top left corner of the page: on the flea market poster, 2400 high, the ground
 * at y 1500 with height 900 ends exactly at the lower edge. Values may lie outside the page, as
 * the ellipse at y -180 does, of which 180 units then stick out at the top.
 */
export type BoxNumbers = readonly [x: number, y: number, w: number, h: number];
/**
 * Left open because each kind of element has its own fields. The price is that a misspelt key in
 * the extra fields passes the type check.
 */
export type TemplateElement = Readonly<Record<string, unknown>>;

/**
 * Takes no height, only a place and a width. The extra fields win over the defaults: with
 * boldWords the weight 400 becomes 800 and the line height 1.3 becomes 1.05, while the font stays
 * Inter unless it is given too.
 */
export const wordsElement = (
  text: string,
  [x, y, w]: readonly [x: number, y: number, w: number],
  size: number,
  color: string,
  more: TemplateElement = {},
) => ({
  type: 'text',
  text,
  x,
  y,
  w,
  size,
  color,
  weight: 400,
  lh: 1.3,
  font: 'Inter',
  ...more,
});
/**
 * Spread this before other fields where one of them should win, as the quote mark does with its
 * own font.
 */
export const boldWords = { weight: 800, lh: 1.05 };
export const centred = { align: 'center' };

/**
 * The shape field stands before the spread, so { shape: 'ellipse' } turns the same box into an
 * ellipse, and into a circle where width and height are equal, as with 640 by 640.
 */
export const rectElement = ([x, y, w, h]: BoxNumbers, fill: string, more: TemplateElement = {}) => ({
  type: 'shape',
  shape: 'rect',
  x,
  y,
  w,
  h,
  fill,
  ...more,
});

/** A word on a rounded ground. */
export const pillElements = (text: string, [x, y, w, h]: BoxNumbers, fill: string, color: string) => [
  rectElement([x, y, w, h], fill, { radius: h / 2, g: text }),
  wordsElement(text, [x, y + h * 0.26, w], h * 0.4, color, { weight: 700, lh: 1.2, ...centred, g: text }),
];

/**
 * No source is set here, and the callers add just a radius and, in videos, an animation, so the
 * image element names no picture.
 */
export const slotFor = ([x, y, w, h]: BoxNumbers, more: TemplateElement = {}) => ({ type: 'image', x, y, w, h, ...more });

/**
 * Elements may come singly or as a list, since a pill gives two at once; flat opens one level and
 * no more. Numbers are given after that: in the weekend sale the ellipse is e0, the words e1 and
 * e2, and the pill e3 and e4. An element put in the middle therefore moves the ids of those behind
 * it.
 */
const design = (
  [category, group]: readonly [category: string, group: string],
  [slug, name, tags]: readonly [slug: string, name: string, tags: string],
  [w, h, bg]: readonly [w: number, h: number, bg: string],
  els: readonly (TemplateElement | readonly TemplateElement[])[],
): StartingFrameTemplate => ({
  frame: 'design',
  slug,
  name,
  category,
  group,
  tags,
  page: { w, h, bg, els: els.flat().map((element, index) => ({ id: `e${index}`, ...element })) },
});

/**
 * The names are matched by position, so a colour put in between would shift all names after it.
 */
export const [night, cream, leaf, coral, sun] = ['#16213e', '#fff6e9', '#0b6e4f', '#ff6b57', '#ffc145'];

/**
 * The category must be an id that startingCategories lists for this frame. A slug must be used
 * once within the frame, because a lookup by frame and slug takes the first match.
 */
export const designs: readonly StartingFrameTemplate[] = [
  design(
    ['posts', 'Square'],
    ['weekend-sale', 'Weekend sale', 'offer shop discount price'],
    [1080, 1080, coral],
    [
      rectElement([620, -180, 640, 640], sun, { shape: 'ellipse' }),
      wordsElement('This weekend only', [90, 120, 700], 44, '#ffffff', { weight: 600 }),
      wordsElement('30 % off\neverything', [90, 430, 900], 156, '#ffffff', boldWords),
      pillElements('Shop now', [90, 880, 300, 96], night, '#ffffff'),
    ],
  ),
  design(
    ['posts', 'Square'],
    ['quiet-quote', 'Quiet quote', 'words saying monday'],
    [1080, 1080, cream],
    [
      wordsElement('“', [90, 90, 300], 320, sun, { ...boldWords, font: 'Playfair Display' }),
      wordsElement('Begin.\nThe rest is easier.', [90, 380, 900], 108, night, { weight: 700, lh: 1.15, font: 'Playfair Display' }),
      rectElement([90, 820, 120, 8], coral),
      wordsElement('A thought for Monday', [90, 870, 800], 40, night),
    ],
  ),
  design(
    ['posts', 'Upright'],
    ['we-are-hiring', 'We are hiring', 'job team work'],
    [1080, 1350, leaf],
    [
      slotFor([90, 90, 900, 620], { radius: 36 }),
      wordsElement('We are hiring', [90, 780, 900], 116, '#ffffff', boldWords),
      wordsElement('A gardener for our city farm, from May, 30 hours a week', [90, 930, 820], 46, '#d8f3e6'),
      pillElements('Write to us', [90, 1160, 320, 100], sun, night),
    ],
  ),
  design(
    ['posts', 'Upright'],
    ['concert-story', 'Concert story', 'event music evening'],
    [1080, 1920, night],
    [
      rectElement([-160, 260, 1000, 1000], coral, { shape: 'ellipse' }),
      rectElement([520, 860, 720, 720], sun, { shape: 'ellipse' }),
      wordsElement('Songs\nin the\ngarden', [90, 420, 900], 210, '#ffffff', boldWords),
      wordsElement('Saturday, 8 pm', [90, 1560, 900], 64, '#ffffff', { weight: 700 }),
      wordsElement('Old orchard, gate 2. Bring a blanket.', [90, 1650, 900], 44, '#c9d1e8'),
    ],
  ),
  design(
    ['slides', ''],
    ['first-slide', 'First slide', 'presentation title talk'],
    [1920, 1080, night],
    [
      rectElement([1180, 0, 740, 1080], leaf),
      rectElement([1320, 240, 600, 600], sun, { shape: 'ellipse' }),
      wordsElement('Plans for the year', [140, 360, 940], 140, '#ffffff', boldWords),
      wordsElement('What we build, and in which order', [140, 700, 900], 48, '#c9d1e8'),
    ],
  ),
  design(
    ['slides', ''],
    ['three-numbers', 'Three numbers', 'presentation results figures'],
    [1920, 1080, cream],
    [
      wordsElement('The first half in three numbers', [140, 130, 1500], 84, night, boldWords),
      ...[
        ['1,240', 'new members', leaf],
        ['86 %', 'would tell a friend', coral],
        ['4.7', 'out of five stars', night],
      ].flatMap(([figure = '', label = '', fill = ''], index) => {
        // Cards are 520 wide and start every 560, which leaves gaps of 40. They begin at 140, 700
        // and 1260, and the last ends at 1780, so the right margin is 140 like the left one. A
        // fourth would start at 1820 and run off the page.
        const x = 140 + index * 560;
        // The three parts of a card share one g value, n0 to n2, which sets them apart from the
        // parts of the other cards. flatMap joins the cards into one flat run of nine elements, e1
        // to e9 after the heading.
        return [
          rectElement([x, 380, 520, 480], fill, { radius: 32, g: `n${index}` }),
          wordsElement(figure, [x + 48, 480, 440], 128, '#ffffff', { ...boldWords, g: `n${index}` }),
          wordsElement(label, [x + 48, 690, 440], 42, '#ffffff', { g: `n${index}` }),
        ];
      }),
    ],
  ),
  design(
    ['posters', ''],
    ['flea-market', 'Flea market', 'street event sale things'],
    [1800, 2400, cream],
    [
      rectElement([0, 1500, 1800, 900], leaf),
      slotFor([140, 860, 1520, 1000], { radius: 40 }),
      wordsElement('Flea market', [140, 200, 1520], 230, leaf, boldWords),
      wordsElement('Old things look for new homes', [140, 520, 1500], 84, night),
      wordsElement('Sunday, 10 to 4', [140, 1990, 1500], 120, '#ffffff', { weight: 700 }),
      wordsElement('Mill Street, the whole length of it', [140, 2160, 1500], 64, '#d8f3e6'),
    ],
  ),
  design(
    ['posters', ''],
    ['helpers-wanted', 'Helpers wanted', 'volunteers community book sale'],
    [1800, 2400, sun],
    [
      rectElement([900, -300, 1300, 1300], coral, { shape: 'ellipse' }),
      wordsElement('Two hands?\nWe need them.', [140, 940, 1520], 190, night, boldWords),
      wordsElement(
        'For the book sale of the library we look for people who carry boxes, make coffee and know where the crime novels are.',
        [140, 1480, 1400],
        68,
        night,
      ),
      pillElements('Sign up at the desk', [140, 2060, 840, 160], night, '#ffffff'),
    ],
  ),
];
