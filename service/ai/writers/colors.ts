import { colors } from '#contract/ai/colors.ts';
import { toolWriter } from '../writer.ts';

export default toolWriter({
  asked: ['gencolors'],
  answers: colors,
  reply: ({ colors }) => ({ generatedcolors: JSON.stringify({ colors: [...new Set(colors.map(({ hex }) => hex.toUpperCase()))] }) }),
});
