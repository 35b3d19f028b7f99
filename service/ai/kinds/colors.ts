/*
 * Answers with a palette as JSON text, in which each hex colour stands once, whatever its case.
 */
import { colors } from '#contract/ai/colors.ts';
import { toolKind } from '../kind.ts';

export default toolKind({
  asked: ['gencolors'],
  answers: colors,
  reply: ({ colors }) => ({ generatedcolors: JSON.stringify({ colors: [...new Set(colors.map(({ hex }) => hex.toUpperCase()))] }) }),
});
