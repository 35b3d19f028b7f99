/*
 * Offers illustrations as a tool whose reply is the answer itself.
 */
import { illustrations } from '#contract/ai/illustrations.ts';
import { toolKind } from '../kind.ts';

export default toolKind({ asked: ['illustrations'], answers: illustrations, reply: (answer) => answer });
