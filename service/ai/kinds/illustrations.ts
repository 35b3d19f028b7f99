import { illustrations } from '#contract/ai/illustrations.ts';
import { kind } from '../kind.ts';

export default kind({ asked: ['illustrations'], answers: illustrations, reply: (answer) => answer });
