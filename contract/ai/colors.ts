import { z } from 'zod';

export const hex = z
  .string()
  .regex(/^#[0-9A-Fa-f]{6}$/)
  .describe('"#e5484d"');

/** Colours that go together. */
export const colors = z.object({ colors: z.array(hex).min(1) });
