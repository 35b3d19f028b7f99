import { colors } from '#contract/ai/colors.ts';
import { kind } from '../kind.ts';

export default kind({
  asked: ['gencolors'],
  answers: colors,
  reply: ({ colors }) => ({ generatedcolors: JSON.stringify({ colors: [...new Set(colors.map(({ hex }) => hex.toUpperCase()))] }) }),
});
