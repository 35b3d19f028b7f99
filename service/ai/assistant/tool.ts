import type { ToolSet } from 'ai';
import type { z } from 'zod';

/** A tool whose shape says what it is given. What it answers, the model reads, and also why it has failed. */
export const defineTool = <Given>(
  description: string,
  inputSchema: z.ZodType<Given>,
  execute: (given: Given) => unknown,
): ToolSet[string] => ({ description, inputSchema, execute }) as unknown as ToolSet[string];
