import { colors } from '#contract/ai/colors.ts';
import { toolWriter } from '../writer.ts';

export default toolWriter({ asked: ['gencolors'], answers: colors, reply: (answer) => ({ generatedcolors: JSON.stringify(answer) }) });
