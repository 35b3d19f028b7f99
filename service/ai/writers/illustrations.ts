import { illustrations } from '#contract/ai/illustrations.ts';
import { toolWriter } from '../writer.ts';

export default toolWriter({ asked: ['illustrations'], answers: illustrations, reply: (answer) => answer });
