import { block } from '../forms/block.ts';
import { toolWriter } from '../writer.ts';

/** The HTML of a custom block. The window makes it harmless. */
export default toolWriter({ asked: ['genbyoc'], answers: block, reply: ({ title, html }) => ({ generatedbyoc: html, title }) });
