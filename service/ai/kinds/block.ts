import { block } from '#contract/ai/block.ts';
import { toolKind } from '../kind.ts';

/** The HTML of a custom block. The window makes it harmless. */
export default toolKind({ asked: ['genbyoc'], answers: block, reply: ({ title, html }) => ({ generatedbyoc: html, title }) });
