import { relative } from 'node:path';
import type { ToolCall, ToolCallContent, ToolCallUpdate } from '@agentclientprotocol/sdk';
import { cutText } from '#contract/cut-text.ts';
import { isRecord } from '#contract/plain-data.ts';

/** A call of a tool as boards show it. */
export interface ShownCall {
  readonly name: string;
  readonly input: Record<string, unknown>;
  readonly summary: string;
  readonly output: string;
  readonly ok: boolean | null;
}

/** How much of a file or an answer is sent to the boards, in letters. */
const mostShown = 12_000;
/** How many lines show above and below what has changed. */
const linesAround = 2;

const names = {
  execute: 'Bash',
  edit: 'Edit',
  read: 'Read',
  search: 'Search',
  fetch: 'Fetch',
  delete: 'Delete',
  move: 'Move',
  think: 'Think',
  switch_mode: 'Plan',
};

/** An update says only what is new: the rest stands in what was said before. */
export function withUpdate(known: ToolCallUpdate | undefined, update: ToolCall | ToolCallUpdate): ToolCallUpdate {
  const news = Object.entries(update).filter(([, value]) => value !== undefined && value !== null);
  return { ...known, ...Object.fromEntries(news), toolCallId: update.toolCallId };
}

/** The files that it is about. */
export const pathsOf = ({ content, locations }: ToolCallUpdate): string[] => [
  ...(content ?? []).flatMap((part) => (part.type === 'diff' ? part.path : [])),
  ...(locations ?? []).map(({ path }) => path),
];

export function shownCall(call: ToolCallUpdate, folder: string): ShownCall {
  const { kind, title, status } = call;
  const content = call.content ?? [];
  const raw = isRecord(call.rawInput) ? call.rawInput : {};
  const [path = ''] = pathsOf(call);
  const ends = { output: clip(outputOf(call, content)), ok: status === 'completed' ? true : status === 'failed' ? false : null };
  if (kind === 'execute') {
    // An agent may give the words of a command one by one.
    const said = raw.command ?? raw.cmd;
    const command = Array.isArray(said) ? said.join(' ') : typeof said === 'string' ? said : (title ?? '');
    return { name: 'Bash', input: { command: clip(command) }, summary: clip(command, 200), ...ends };
  }
  const summary = clip((path && relativeTo(folder, path)) || (title ?? ''), 200);
  if (kind === 'edit') return { ...edit(content, raw), summary, ...ends };
  const name = call.name || (kind && kind in names ? names[kind as keyof typeof names] : '') || title || 'Tool';
  return { name, input: small(raw), summary: summary === name ? '' : summary, ...ends };
}

function edit(content: readonly ToolCallContent[], raw: Record<string, unknown>): Pick<ShownCall, 'name' | 'input'> {
  const diffs = content.flatMap((part) => (part.type === 'diff' ? part : []));
  const edits = diffs.map(({ oldText, newText }) => changed(oldText ?? '', newText));
  const [first, second] = edits;
  if (second) return { name: 'MultiEdit', input: { edits } };
  if (first && !diffs[0]?.oldText) return { name: 'Write', input: { content: first.new_string } };
  if (first) return { name: 'Edit', input: first };
  const name = Array.isArray(raw.edits) ? 'MultiEdit' : typeof raw.content === 'string' ? 'Write' : 'Edit';
  return { name, input: small(raw) };
}

/** The lines that differ, with a few around them: agents often send whole files. */
function changed(before: string, after: string): { old_string: string; new_string: string } {
  const [old, now] = [before.split('\n'), after.split('\n')];
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old[start] === now[start]) start++;
  let end = 0;
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  const from = Math.max(0, start - linesAround);
  const part = (lines: string[]) => clip(lines.slice(from, lines.length - Math.max(0, end - linesAround)).join('\n'));
  return { old_string: part(old), new_string: part(now) };
}

function outputOf({ rawOutput, kind }: ToolCallUpdate, content: readonly ToolCallContent[]): string {
  const texts = content.flatMap((part) => (part.type === 'content' && part.content.type === 'text' ? part.content.text : []));
  if (texts.length > 0) return texts.join('\n');
  if (kind === 'edit' || rawOutput === undefined || rawOutput === null) return '';
  return typeof rawOutput === 'string' ? rawOutput : JSON.stringify(rawOutput, null, 2);
}

/** Long texts within are cut; what is larger still is a text of its beginning. */
function small(input: Record<string, unknown>): Record<string, unknown> {
  const cut = Object.fromEntries(Object.entries(input).map(([name, value]) => [name, typeof value === 'string' ? clip(value) : value]));
  const json = JSON.stringify(cut);
  return json.length > 4 * mostShown ? { input: clip(json) } : cut;
}

const clip = (text: string, most = mostShown): string => (text.length > most ? `${cutText(text, most - 1)}…` : text);

const relativeTo = (folder: string, path: string): string => {
  const from = relative(folder, path);
  return from && !from.startsWith('..') ? from : path;
};
