export const FORMAT_GROUPS = ['Posts', 'Screens', 'Print'] as const;

export interface PaperSize {
  readonly width: number;
  readonly height: number;
}

export interface SizePreset {
  key: string;
  /** The heading under which it is listed. */
  group: (typeof FORMAT_GROUPS)[number];
  label: string;
  /** The label where there is little room. */
  short: string;
  /** Other words by which people look for it. */
  words?: string;
  w: number;
  h: number;
  /** How large it is printed, in millimetres. */
  paper?: PaperSize;
  /** The size is offered to a user who starts a design. */
  pick?: true;
}

const size = (
  key: string,
  label: string,
  w: number,
  h: number,
  group: SizePreset['group'],
  more: Partial<Pick<SizePreset, 'short' | 'words' | 'pick' | 'paper'>> = {},
): SizePreset => ({
  key,
  label,
  short: label,
  w,
  h,
  group,
  ...more,
});

const mm = (width: number, height: number): PaperSize => ({ width, height });
const inches = (width: number, height: number): PaperSize => mm(width * 25.4, height * 25.4);

export const PRESETS: readonly SizePreset[] = [
  size('square', 'Square post', 1080, 1080, 'Posts', { words: 'instagram facebook feed 1:1', short: 'Square', pick: true }),
  size('portrait', 'Portrait post', 1080, 1350, 'Posts', { words: 'instagram feed 4:5', short: 'Portrait', pick: true }),
  size('story', 'Story', 1080, 1920, 'Posts', { words: 'instagram tiktok reel vertical 9:16', pick: true }),
  size('landscape', 'Link preview', 1200, 630, 'Posts', { words: 'open graph facebook linkedin share', short: 'Link' }),
  size('presentation', 'Presentation slide', 1920, 1080, 'Screens', {
    words: 'slides widescreen full hd 16:9',
    short: 'Slide',
    pick: true,
  }),
  size('thumbnail', 'Video thumbnail', 1280, 720, 'Screens', { words: 'youtube cover 16:9', short: 'Thumbnail' }),
  size('banner', 'Banner', 1500, 500, 'Screens', { words: 'header cover facebook linkedin' }),
  size('infographic', 'Infographic', 1080, 2700, 'Print', { paper: mm(210, 525) }),
  size('a4', 'A4 page', 1240, 1754, 'Print', { short: 'A4', pick: true, paper: mm(210, 297) }),
  size('a4-landscape', 'A4 page, landscape', 1754, 1240, 'Print', { paper: mm(297, 210) }),
  size('a3', 'A3 poster', 1754, 2480, 'Print', { short: 'A3', paper: mm(297, 420) }),
  size('letter', 'Letter page', 1275, 1650, 'Print', { words: 'us', short: 'Letter', paper: inches(8.5, 11) }),
  size('poster', 'Poster', 1800, 2400, 'Print', { pick: true, paper: inches(18, 24) }),
  size('flyer', 'Flyer, A5', 874, 1240, 'Print', { words: 'leaflet handout', short: 'Flyer', paper: mm(148, 210) }),
  size('card', 'Business card', 1050, 600, 'Print', { words: 'visiting', short: 'Card', paper: inches(3.5, 2) }),
  size('invitation', 'Invitation', 1500, 2100, 'Print', { paper: inches(5, 7) }),
  size('certificate', 'Certificate', 2000, 1414, 'Print', { paper: mm(297, 210) }),
  size('logo', 'Logo', 500, 500, 'Print', { paper: mm(50, 50) }),
];

export const VIDEO_PRESETS: readonly SizePreset[] = [
  size('video-wide', 'Widescreen video', 1920, 1080, 'Screens', { words: 'youtube full hd 16:9', short: 'Wide', pick: true }),
  size('video-story', 'Upright video', 1080, 1920, 'Screens', {
    words: 'tiktok reel story vertical 9:16',
    short: 'Upright',
    pick: true,
  }),
  size('video-square', 'Square video', 1080, 1080, 'Screens', { words: '1:1', short: 'Square', pick: true }),
  size('video-portrait', 'Portrait video', 1080, 1350, 'Screens', { words: '4:5', short: 'Portrait', pick: true }),
];

const known = new Map([...PRESETS, ...VIDEO_PRESETS].map((each) => [each.key, each]));

/** All that finds a size, in small letters. */
export const wordsOfSize = ({ label, short, words, w, h }: SizePreset): string =>
  [label, short, words, `${w}x${h}`].filter(Boolean).join(' ').toLowerCase().replaceAll(',', '');

/** The size that somebody means who calls it by its name, or by words that no other has: "A4 landscape", "1080 × 1920". */
export function sizeCalled(text: string, presets: readonly SizePreset[]): SizePreset | undefined {
  const wanted = text.trim().toLowerCase().replace(/s$/, '');
  const named = presets.find(({ key, short, label }) => [key, short, label].some((name) => name.toLowerCase() === wanted));
  const parts = joinSizes(wanted).split(/[\s,]+/);
  const [first, ...others] = presets.filter((each) => parts.every((part) => wordsOfSize(each).split(' ').includes(part)));
  return named ?? (others.length === 0 ? first : undefined);
}

/** Writes each size in a text as one word: "1080x1920" for "1080 × 1920". */
export const joinSizes = (text: string): string => text.replace(/(\d) ?[x×*] ?(?=\d)/gi, '$1x');

export const preset = (key: unknown): SizePreset | undefined => known.get(key as string);

export const presetOfSize = (w: number, h: number, isVideo = false): SizePreset | undefined =>
  (isVideo ? VIDEO_PRESETS : PRESETS).find((each) => each.w === w && each.h === h);

/** How large a page is printed: as its format says, or 96 of its pixels to an inch. */
export const paperOf = ({ w, h }: Pick<SizePreset, 'w' | 'h'>, format: SizePreset | undefined): PaperSize =>
  format?.paper ?? inches(w / 96, h / 96);
