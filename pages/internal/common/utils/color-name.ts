import { colord } from 'colord';

/** The names of the hues, each up to a place on the colour wheel, in degrees. */
const hues = Object.entries({
  12: 'red',
  42: 'orange',
  68: 'yellow',
  164: 'green',
  196: 'turquoise',
  252: 'blue',
  292: 'purple',
  340: 'pink',
  361: 'red',
});

/** What one calls a colour, such as "dark green". Empty for what is none. */
export function colorName(text: string): string {
  const color = colord(text.trim());
  if (!color.isValid()) return '';
  const { r, g, b, a } = color.toRgb();
  const { h, l } = color.toHsl();
  if (a === 0) return 'transparent';
  if (Math.max(r, g, b) - Math.min(r, g, b) < 14)
    return l > 96 ? 'white' : l < 8 ? 'black' : l > 70 ? 'light grey' : l < 35 ? 'dark grey' : 'grey';
  const hue = hues.find(([end]) => h < Number(end))?.[1] ?? '';
  if (hue === 'orange' && l < 42) return l < 25 ? 'dark brown' : 'brown';
  if (hue === 'red' && l > 75) return l > 88 ? 'pale pink' : 'pink';
  return `${l > 86 ? 'pale ' : l > 70 ? 'light ' : l < 32 ? 'dark ' : ''}${hue}`;
}

/** The label of a swatch: the name, and the colour itself, since several may have the same one. */
export function colorLabel(color: string): string {
  const name = colorName(color);
  return name ? `${name.replace(/^./, (letter) => letter.toUpperCase())}, ${color}` : color;
}
