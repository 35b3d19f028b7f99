import { z } from 'zod';
import { name } from './limits.ts';

/** As much as a model writes at once, and can be given to change. */
export const longestText = 12_000;

export const markdown = z.object({ markdown: z.string().min(1).max(longestText) });

export const code = z.object({ title: name, language: z.string().min(1).max(30), code: z.string().min(1).max(longestText) });
