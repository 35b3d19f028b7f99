import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { toolWriter } from '../writer.ts';

/** A piece of a page in HTML, with the utility classes of its framework. */
const block = z.object({ title: name, html: name });

/** The HTML of a custom block. The window makes it harmless. */
export default toolWriter({ asked: ['genbyoc'], answers: block, reply: ({ title, html }) => ({ generatedbyoc: html, title }) });
