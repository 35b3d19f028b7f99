/**
 * Names a hex colour by its lightness, its spread between channels and its hue. Each entry covers
 * a twelfth of the colour circle, so some names repeat.
 */
const hues = ['red', 'orange', 'yellow', 'yellow green', 'green', 'green', 'turquoise', 'blue', 'blue', 'purple', 'pink', 'pink'];

/** The everyday name of a colour like "#D6E4FF"; undefined for any other text. */
export function colourWord(text: string): string | undefined {
  const [, digits] = /#([\da-f]{6})\b/i.exec(text) ?? [];
  if (!digits) return undefined;
  const [red, green, blue] = [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16) / 255) as [number, number, number];
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)];
  const [light, span] = [(most + least) / 2, most - least];
  if (span < 0.06) return light > 0.95 ? 'white' : light < 0.08 ? 'black' : light > 0.7 ? 'light grey' : 'grey';
  const sector = most === red ? ((green - blue) / span + 6) % 6 : most === green ? (blue - red) / span + 2 : (red - green) / span + 4;
  // "#D6E4FF" has sector 3.66, doubled and rounded to 7: blue, and "light blue" at lightness 0.92.
  // The remainder brings 12 back to red.
  const hue = hues[Math.round(sector * 2) % 12];
  return light > 0.8 ? `light ${hue}` : light < 0.3 ? `dark ${hue}` : hue;
}
