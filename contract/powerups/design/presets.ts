export interface SizePreset {
  key: string;
  label: string;
  /** Where there is little room. */
  short: string;
  /** The icon of its format. */
  icon: string;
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
  icon: string,
  more: Partial<Pick<SizePreset, 'short' | 'pick'>> = {},
): SizePreset => ({
  ...{ key, label, short: label, w, h, icon },
  ...more,
});

export const PRESETS: readonly SizePreset[] = [
  size('square', 'Square post', 1080, 1080, 'square', { short: 'Square', pick: true }),
  size('portrait', 'Portrait post', 1080, 1350, 'crop-portrait', { short: 'Portrait', pick: true }),
  size('story', 'Story', 1080, 1920, 'device-mobile', { pick: true }),
  size('landscape', 'Link preview', 1200, 630, 'crop-landscape', { short: 'Link' }),
  size('presentation', 'Presentation slide', 1920, 1080, 'presentation', { short: 'Slide', pick: true }),
  size('thumbnail', 'Video thumbnail', 1280, 720, 'player-play', { short: 'Thumbnail' }),
  size('banner', 'Banner', 1500, 500, 'rectangle'),
  size('infographic', 'Infographic', 1080, 2700, 'chart-infographic'),
  size('a4', 'A4 page', 1240, 1754, 'file', { short: 'A4', pick: true }),
  size('a4-landscape', 'A4 page, landscape', 1754, 1240, 'file'),
  size('a3', 'A3 poster', 1754, 2480, 'file', { short: 'A3' }),
  size('letter', 'Letter page', 1275, 1650, 'file', { short: 'Letter' }),
  size('poster', 'Poster', 1800, 2400, 'photo', { pick: true }),
  size('flyer', 'Flyer, A5', 874, 1240, 'file', { short: 'Flyer' }),
  size('card', 'Business card', 1050, 600, 'id', { short: 'Card' }),
  size('invitation', 'Invitation', 1500, 2100, 'mail'),
  size('certificate', 'Certificate', 2000, 1414, 'certificate'),
  size('logo', 'Logo', 500, 500, 'star'),
];

export const VIDEO_PRESETS: readonly SizePreset[] = [
  size('video-wide', 'Widescreen video', 1920, 1080, 'device-tv', { short: 'Wide', pick: true }),
  size('video-story', 'Upright video', 1080, 1920, 'device-mobile', { short: 'Upright', pick: true }),
  size('video-square', 'Square video', 1080, 1080, 'square', { short: 'Square', pick: true }),
  size('video-portrait', 'Portrait video', 1080, 1350, 'crop-portrait', { short: 'Portrait', pick: true }),
];

const known = new Map([...PRESETS, ...VIDEO_PRESETS].map((each) => [each.key, each]));

export const preset = (key: unknown): SizePreset | undefined => known.get(key as string);
