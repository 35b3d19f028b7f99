import { cutText } from '#contract/cut-text.ts';
import type { Input } from '#contract/powerups/code-session/record.ts';

export interface ChangedLine {
  readonly sign: '+' | '-';
  readonly text: string;
}

/** The input of a tool for its view: the lines that it changes, or a text. */
export type InputView = { readonly title: string; readonly lines: readonly ChangedLine[] } | { readonly detail: string };

/** What changes files. */
const EDIT_TOOLS: readonly string[] = ['Edit', 'MultiEdit', 'Write'];
export const isEditTool = (tool: string): boolean => EDIT_TOOLS.includes(tool);

/** The view of a tool's input; undefined where there is nothing to see. */
export function inputView(tool: string, input: Input = {}, summary = ''): InputView | undefined {
  const { old_string: before, new_string: after, edits, content, command } = input;
  if (tool === 'Edit') return { title: summary, lines: [...linesOf('-', before, 40), ...linesOf('+', after, 40)] };
  if (tool === 'MultiEdit' && Array.isArray(edits)) {
    const shown = edits.slice(0, 6).map(Object);
    return { title: summary, lines: shown.flatMap((edit) => [...linesOf('-', edit.old_string, 12), ...linesOf('+', edit.new_string, 12)]) };
  }
  if (tool === 'Write') return { title: summary, lines: linesOf('+', content, 60) };
  if (tool === 'Bash' && command) return { detail: `$ ${command}` };
  return Object.keys(input).length > 0 ? { detail: shortened(JSON.stringify(input, null, 2), 3000) } : undefined;
}

export const shortened = (text: string, most: number): string => (text.length > most ? `${cutText(text, most)}…` : text);

function linesOf(sign: ChangedLine['sign'], text: unknown, most: number): ChangedLine[] {
  if (typeof text !== 'string' || text === '') return [];
  return text
    .split(/\r?\n/)
    .slice(0, most)
    .map((line) => ({ sign, text: line }));
}

/** The tools of the board come with the name of their server. */
const server = /^(?:mcp__)?quazel(?:__|[\s_.:/-]+)/i;
export const isBoardTool = (name: string): boolean => server.test(name);

export function toolName(name: string): string {
  const words = name.replace(server, '').replaceAll('_', ' ').trim();
  return words === name ? name : words.charAt(0).toUpperCase() + words.slice(1);
}
