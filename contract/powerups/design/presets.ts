export const FORMAT_GROUPS = ['Posts', 'Screens', 'Print'] as const;

export interface SizePreset {
  key: string;
  /** Where it is listed. */
  group: (typeof FORMAT_GROUPS)[number];
  label: string;
  /** Where there is little room. */
  short: string;
  w: number;
  h: number;
  /** Offered to who starts a design. */
  pick?: true;
}

const size = (
  key: string,
  label: string,
  w: number,
  h: number,
  group: SizePreset['group'],
  more: Partial<Pick<SizePreset, 'short' | 'pick'>> = {},
): SizePreset => ({
  key,
  label,
  short: label,
  w,
  h,
  group,
  ...more,
});

export const PRESETS: readonly SizePreset[] = [
  size('square', 'Square post', 1080, 1080, 'Posts', { short: 'Square', pick: true }),
  size('portrait', 'Portrait post', 1080, 1350, 'Posts', { short: 'Portrait', pick: true }),
  size('story', 'Story', 1080, 1920, 'Posts', { pick: true }),
  size('landscape', 'Link preview', 1200, 630, 'Posts', { short: 'Link' }),
  size('presentation', 'Presentation slide', 1920, 1080, 'Screens', { short: 'Slide', pick: true }),
  size('thumbnail', 'Video thumbnail', 1280, 720, 'Screens', { short: 'Thumbnail' }),
  size('banner', 'Banner', 1500, 500, 'Screens'),
  size('infographic', 'Infographic', 1080, 2700, 'Print'),
  size('a4', 'A4 page', 1240, 1754, 'Print', { short: 'A4', pick: true }),
  size('a4-landscape', 'A4 page, landscape', 1754, 1240, 'Print'),
  size('a3', 'A3 poster', 1754, 2480, 'Print', { short: 'A3' }),
  size('letter', 'Letter page', 1275, 1650, 'Print', { short: 'Letter' }),
  size('poster', 'Poster', 1800, 2400, 'Print', { pick: true }),
  size('flyer', 'Flyer, A5', 874, 1240, 'Print', { short: 'Flyer' }),
  size('card', 'Business card', 1050, 600, 'Print', { short: 'Card' }),
  size('invitation', 'Invitation', 1500, 2100, 'Print'),
  size('certificate', 'Certificate', 2000, 1414, 'Print'),
  size('logo', 'Logo', 500, 500, 'Print'),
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
