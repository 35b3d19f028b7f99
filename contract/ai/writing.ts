/*
 * Zod schemas for a markdown text and a titled piece of code.
 */
import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';

export const markdown = z.object({ markdown: name });

export const code = z.object({ title: z.string(), language: name, code: name });
