import { colord, extend } from 'colord';
import names from 'colord/plugins/names';
import { shapeColors } from '#contract/powerups/strategy-shapes.ts';

extend([names]);

/** The first colour that a text names, in six digits: "colour: #E5484D", "dark green", "red". */
export function colourIn(text: string): string | undefined {
  const hex = /#(?:[0-9a-f]{6}|[0-9a-f]{3})\b/i.exec(text)?.[0];
  if (hex) return colord(hex).toHex();
  const words = text.toLowerCase().match(/[a-z]+/g) ?? [];
  const pairs = words.map((word, index) => word + (words[index + 1] ?? ''));
  const known = [...pairs, ...words].find((name) => Object.hasOwn(shapeColors, name) || colord(name).isValid());
  if (!known) return undefined;
  return Object.hasOwn(shapeColors, known) ? shapeColors[known as keyof typeof shapeColors] : colord(known).toHex();
}
