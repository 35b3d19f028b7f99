/*
 * Lets an agent read or search the open page. One zod shape serves twice: as the JSON schema that
 * the tool shows to agents, and as the check of what they send. A checked search is written into a
 * line of script, which runs in the window that the editor finds, and the result goes back as JSON
 * text.
 */
import { z } from 'zod';
import type { Shell } from '../shell/shell.ts';
import type { Editor } from './call-tool.ts';
import type { Arguments } from './ToolRegistry.ts';

const shape = z.object({
  pattern: z.string().optional().describe('Words, or a regular expression. Without it all is listed'),
  cid: z.string().optional().describe('The id of one thing, to read all that it says and holds'),
  componentType: z.string().optional().describe('Only things of this type, such as "note" or "table"'),
  includeChildren: z.boolean().optional().describe('Also what lies in sections of that type'),
  caseSensitive: z.boolean().optional(),
  outputMode: z.enum(['content', 'components', 'count']).optional().describe('All but "content" leave the lines out'),
  contextLines: z.int().min(0).max(20).optional().describe('Around each line that is found'),
  headLimit: z.int().min(1).optional().describe('So many at most'),
  offset: z.int().min(1).optional().describe('Where a list or a long text goes on, counted from 1'),
  limit: z.int().min(1).optional(),
});

/**
 * The input form describes what a caller may send. The "$schema" key is taken out, and the rest is
 * the schema of the tool.
 */
const { $schema: _, ...inputSchema } = z.toJSONSchema(shape, { io: 'input' });

/** The one tool that draws nothing. */
export const searchTool = {
  name: 'search_board',
  description:
    'Lists what stands on the open page, with its ids and texts, or searches it. Use it before you draw something of what is there.',
  inputSchema,
};

/** Answers what the user's window tells of its page, which has everybody's unsaved edits. */
export async function searchBoard(shell: Shell, editor: Editor, args: Arguments): Promise<string> {
  const window = await editor.find(shell);
  if (!window) throw new Error(editor.missing);
  // Keys that the shape does not know are dropped without an error, while a wrong value, such as
  // an offset of 0, is refused.
  const { success, data, error } = shape.safeParse(args);
  if (!success) throw new Error(`This cannot be searched for:\n${z.prettifyError(error)}`);
  // The arguments become source code here, so they have to pass through JSON.stringify: a quote or
  // a line break in a pattern then stays inside its string. It takes the parsed data, not the raw
  // arguments.
  const search = `qz_main.editorController.use('agentController').then((agents) => agents.search(${JSON.stringify(data)}))`;
  return JSON.stringify(await window.evaluate(search));
}
