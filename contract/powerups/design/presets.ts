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
  w: number;
  h: number;
  /** How large it is printed, in millimetres. */
  paper?: PaperSize;
  /** Offered to who starts a design. */
  pick?: true;
}

const size = (
  key: string,
  label: string,
  w: number,
  h: number,
  group: SizePreset['group'],
  more: Partial<Pick<SizePreset, 'short' | 'pick' | 'paper'>> = {},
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
  size('square', 'Square post', 1080, 1080, 'Posts', { short: 'Square', pick: true }),
  size('portrait', 'Portrait post', 1080, 1350, 'Posts', { short: 'Portrait', pick: true }),
  size('story', 'Story', 1080, 1920, 'Posts', { pick: true }),
  size('landscape', 'Link preview', 1200, 630, 'Posts', { short: 'Link' }),
  size('presentation', 'Presentation slide', 1920, 1080, 'Screens', { short: 'Slide', pick: true }),
  size('thumbnail', 'Video thumbnail', 1280, 720, 'Screens', { short: 'Thumbnail' }),
  size('banner', 'Banner', 1500, 500, 'Screens'),
  size('infographic', 'Infographic', 1080, 2700, 'Print', { paper: mm(210, 525) }),
  size('a4', 'A4 page', 1240, 1754, 'Print', { short: 'A4', pick: true, paper: mm(210, 297) }),
  size('a4-landscape', 'A4 page, landscape', 1754, 1240, 'Print', { paper: mm(297, 210) }),
  size('a3', 'A3 poster', 1754, 2480, 'Print', { short: 'A3', paper: mm(297, 420) }),
  size('letter', 'Letter page', 1275, 1650, 'Print', { short: 'Letter', paper: inches(8.5, 11) }),
  size('poster', 'Poster', 1800, 2400, 'Print', { pick: true, paper: inches(18, 24) }),
  size('flyer', 'Flyer, A5', 874, 1240, 'Print', { short: 'Flyer', paper: mm(148, 210) }),
  size('card', 'Business card', 1050, 600, 'Print', { short: 'Card', paper: inches(3.5, 2) }),
  size('invitation', 'Invitation', 1500, 2100, 'Print', { paper: inches(5, 7) }),
  size('certificate', 'Certificate', 2000, 1414, 'Print', { paper: mm(297, 210) }),
  size('logo', 'Logo', 500, 500, 'Print', { paper: mm(50, 50) }),
];

export const VIDEO_PRESETS: readonly SizePreset[] = [
  size('video-wide', 'Widescreen video', 1920, 1080, 'Screens', { short: 'Wide', pick: true }),
  size('video-story', 'Upright video', 1080, 1920, 'Screens', { short: 'Upright', pick: true }),
  size('video-square', 'Square video', 1080, 1080, 'Screens', { short: 'Square', pick: true }),
  size('video-portrait', 'Portrait video', 1080, 1350, 'Screens', { short: 'Portrait', pick: true }),
];

const known = new Map([...PRESETS, ...VIDEO_PRESETS].map((each) => [each.key, each]));

export const preset = (key: unknown): SizePreset | undefined => known.get(key as string);

export const presetOfSize = (w: number, h: number, isVideo = false): SizePreset | undefined =>
  (isVideo ? VIDEO_PRESETS : PRESETS).find((each) => each.w === w && each.h === h);

/** How large a page is printed: as its format says, or 96 of its pixels to an inch. */
export const paperOf = ({ w, h }: Pick<SizePreset, 'w' | 'h'>, format: SizePreset | undefined): PaperSize =>
  format?.paper ?? inches(w / 96, h / 96);
