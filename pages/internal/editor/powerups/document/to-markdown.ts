/*
 * Turns a document into markdown for a model and brings back what markdown cannot hold. Objects
 * are written as pictures whose address is their index among the objects of the document;
 * withObjects reads that index and puts the object back, and withLooks goes on to merge the lost
 * formats in. Both directions count with the same filter, so the operations given as the earlier
 * document must be the ones that the markdown was made from.
 */
import type { JSONContent } from '@tiptap/core';
import { mergeOps } from '#common/utils/merge-ops.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { Op } from '#contract/powerups/rich-text.ts';
import { plainDocumentText, treeOf } from './additions.ts';
import { inOrderOf } from './moved-lines.ts';
import { withWholeWords } from './whole-words.ts';

/**
 * Marks that are not listed, such as underline, are written without signs.
 */
const around: Readonly<Record<string, string>> = { bold: '**', italic: '*', strike: '~~', code: '`' };

/** An object that markdown cannot say stands as a picture with this address. */
const placeOf = (index: number) => `#object-${index}`;
const place = /^#object-(\d+)$/;

/** A document as a model reads and changes it. */
export function toMarkdown(ops: readonly Op[]): string {
  const objects = objectsIn(ops);
  return (treeOf(ops).content ?? [])
    .map((block) => blockText(block, objects))
    .filter(Boolean)
    .join('\n\n');
}

/** Puts the objects of the document that was changed back to where the answer names them. */
export function withObjects(answer: readonly Op[], before: readonly Op[]): Op[] {
  const objects = objectsIn(before);
  // Tables are written out as markdown and have no index, so they are matched by their order
  // instead.
  const tables = before.flatMap(({ insert }) => (isRecord(insert) && isRecord(insert.qztable) ? [insert.qztable as WithIds] : []));
  return answer.flatMap((op): Op[] => {
    // Each table in the answer uses up one of the earlier ones. When none is left, the table keeps
    // the ids it came with.
    if (isRecord(op.insert) && op.insert.qztable) return [{ ...op, insert: { qztable: named(op.insert.qztable, tables.shift()) } }];
    const url = isRecord(op.insert) && isRecord(op.insert.image) ? op.insert.image.url : undefined;
    const [, index] = place.exec(String(url)) ?? [];
    // An index that no object has gives an empty list, so a made-up place vanishes from the
    // answer.
    return index === undefined ? [op] : [objects[Number(index)] ?? []].flat();
  });
}

interface WithIds {
  readonly id?: string;
  readonly rows?: readonly WithIds[];
  readonly cells?: readonly WithIds[];
}

/** A table, row or cell with the ids of the one that stood in its place. */
function named(present: WithIds, before: WithIds | undefined): WithIds {
  // Goes by position: where two rows became three, the first two get the earlier ids and the third
  // keeps its own.
  const each = (items: readonly WithIds[], old?: readonly WithIds[]) => items.map((item, index) => named(item, old?.[index]));
  const { rows, cells } = present;
  return {
    ...present,
    id: before?.id ?? present.id,
    ...(rows && { rows: each(rows, before?.rows) }),
    ...(cells && { cells: each(cells, before?.cells) }),
  };
}

/** The answer with all that markdown cannot say, such as colours and callouts, wherever the words stay. */
export function withLooks(answer: readonly Op[], before: readonly Op[], read: (markdown: string) => Op[]): Op[] {
  // The earlier document after the same trip through markdown. Compared with this, the answer
  // differs only by what the model changed, not by what markdown dropped.
  const asked = withObjects(read(toMarkdown(before)), before);
  return withWholeWords(mergeOps(...inOrderOf(answer, asked, before), answer, true), [before, answer]);
}

const objectsIn = (ops: readonly Op[]) => ops.filter(({ insert }) => isRecord(insert) && !('qztable' in insert));

function blockText({ type = '', attrs = {}, content = [] }: JSONContent, objects: readonly Op[]): string {
  const line = content.map((node) => words(node, objects)).join('');
  const lines = () => content.map((node) => blockText(node, objects));
  switch (type) {
    case 'heading':
      return `${'#'.repeat(attrs.level)} ${line}`;
    case 'codeBlock':
      return `\`\`\`\n${content.map(({ text }) => text).join('')}\n\`\`\``;
    case 'blockquote':
      return `> ${lines().join('\n>\n> ')}`;
    case 'callout':
      // A callout is written like a quote: two lines "a" and "b" become "> a" and "> b".
      return `> ${line.replaceAll('\n', '\n> ')}`;
    case 'bulletList':
    case 'orderedList':
      // Further lines of an item are indented by three spaces, which keeps them, and lists within
      // it, part of that item.
      return lines()
        .map((item, index) => `${type === 'orderedList' ? `${index + 1}.` : '-'} ${item.replaceAll('\n', '\n   ')}`)
        .join('\n');
    case 'listItem':
      return lines().join('\n');
    case 'table': {
      const rows = content.map(({ content = [] }) => `| ${content.map((cell) => cellText(cell)).join(' | ')} |`);
      // The first row stands as the header, since a markdown table needs one. Two columns give "|
      // --- | --- |" beneath it.
      return [rows[0], `|${' --- |'.repeat(content[0]?.content?.length ?? 1)}`, ...rows.slice(1)].join('\n');
    }
    case 'embedframe':
      return words({ type, attrs }, objects);
    default:
      return line;
  }
}

/**
 * A cell has to fit on one line, and a bare "|" in it would begin another cell.
 */
const cellText = ({ content = [] }: JSONContent): string =>
  content
    .map((block) => blockText(block, []))
    .join(' ')
    .replace(/\n/g, ' ')
    .replaceAll('|', '\\|');

function words({ type = '', text, attrs = {}, marks = [] }: JSONContent, objects: readonly Op[]): string {
  if (type === 'hardBreak') return '\n';
  // A node without text is an object, as line breaks have already been dealt with.
  if (text === undefined) {
    const value = type === 'image' ? undefined : (attrs.value ?? Object.values(Object(attrs.other))[0]);
    const index = objects.findIndex(({ insert }) => isRecord(insert) && isObject(insert, type, attrs, value));
    const name = type === 'image' ? String(attrs.alt ?? '') : plainDocumentText([{ insert: { [type]: value } }]).trim() || type;
    // Brackets and line breaks in the name would end the picture's label too early.
    return `![${name.replace(/[[\]\n]/g, ' ')}](${placeOf(index)})`;
  }
  const link = marks.find(({ type }) => type === 'link')?.attrs?.href;
  const signs = marks.map(({ type }) => around[type] ?? '').join('');
  // Spaces go outside the signs, because markdown does not take "** word**" as bold. A bold " word
  // " becomes " **word** ".
  const [, before = '', core = '', after = ''] = /^(\s*)([\s\S]*?)(\s*)$/.exec(text) ?? [];
  // The closing signs mirror the opening ones: "~~**" is closed by "**~~". Text of spaces alone
  // gets no signs.
  const marked = core && `${signs}${core}${[...signs].reverse().join('')}`;
  return `${before}${link ? `[${marked}](${link})` : marked}${after}`;
}

function isObject(insert: Record<string, unknown>, type: string, attrs: Record<string, unknown>, value: unknown): boolean {
  // A picture is stored either as a record with an address or as the bare address.
  if (type === 'image') return Object(insert.image).url === attrs.url || insert.image === attrs.url;
  // Compared by identity, so the tree has to carry the very value that stands in the operations;
  // an equal copy would not be found.
  return Object.values(insert)[0] === value;
}
