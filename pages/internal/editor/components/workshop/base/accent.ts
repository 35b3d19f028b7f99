import { lightenColor, toHex } from '#common/utils/colours.ts';

export const defaultAccent = '#5B5BD6';

/** The tints of a widget: for what is pointed at, for bars, for lines, and for letters on white. */
export function getAccentColors(accent: string): { light: string; medium: string; border: string; text: string } {
  return isLightColor(accent)
    ? { light: accent, medium: darkenColor(accent, 15), border: darkenColor(accent, 30), text: darkenColor(accent, 50) }
    : { light: lightenColor(accent, 90), medium: lightenColor(accent, 70), border: accent, text: accent };
}

export function isLightColor(hex?: string): boolean {
  if (!hex || hex.length < 4) return false;
  const [red, green, blue] = channelsOf(hex);
  // In whole numbers, so that a grey of exactly 200 is not above it.
  return 2126 * red + 7152 * green + 722 * blue > 2_000_000;
}

export function darkenColor(hex: string | undefined, percent: number): string {
  if (!hex) return '#000000';
  const darker = channelsOf(hex).map((channel) => toHex((channel * (100 - percent)) / 100));
  return `#${darker.join('').toLowerCase()}`;
}

function channelsOf(hex: string): [red: number, green: number, blue: number] {
  const short = hex.replace('#', '');
  const digits = short.length === 3 ? short.replace(/./g, '$&$&') : short;
  const channel = (start: number) => Number.parseInt(digits.slice(start, start + 2), 16);
  return [channel(0), channel(2), channel(4)];
}
