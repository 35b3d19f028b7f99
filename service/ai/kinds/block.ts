import { block } from '#contract/ai/block.ts';
import { kind } from '../kind.ts';

/** The HTML of a custom block. The window makes it harmless. */
export default kind({ asked: ['genbyoc'], answers: block, reply: ({ title, html }) => ({ generatedbyoc: html, title }) });
