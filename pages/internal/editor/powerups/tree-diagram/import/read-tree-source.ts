import type { ImportedTree } from './imported.ts';
import { parseMarkdownOutline, parseOutline } from './outlines.ts';
import { isListOfPages, linesOf, parseSiteMap, treeOfPages } from './site-maps.ts';
import { parseTreeTable } from './tables.ts';

/** The tree of a text, in whichever form it stands there. The name of its file tells the form, where it has one. */
export function readTreeSource(source: string, fileName = ''): ImportedTree {
  const text = source.replace(/^\uFEFF/, '');
  const [, title = '', ending = ''] = /^(.*?)(?:\.([^.]*))?$/.exec(fileName.toLowerCase() && fileName) ?? [];
  const form = ending.toLowerCase() || formOf(text);
  if (form === 'xml') return parseSiteMap(text);
  if (form === 'csv' || form === 'tsv') return parseTreeTable(text, title);
  if (isListOfPages(text)) return treeOfPages(linesOf(text));
  return form === 'md' || formOf(text) === 'md' ? parseMarkdownOutline(text, title) : parseOutline(text, title);
}

function formOf(text: string): string {
  if (/^\s*</.test(text)) return 'xml';
  if (/^#{1,6}\s/m.test(text)) return 'md';
  const lines = text.split(/\r\n?|\n/).filter((line) => line.trim());
  const isTable = (delimiter: string) =>
    lines.length > 1 && lines.filter((line) => line.trimStart().includes(delimiter)).length >= lines.length * 0.8;
  // An outline begins its lines with tabs, a table parts its cells by them.
  return isTable('\t') || ((isTable(',') || isTable(';')) && !/^\s+\S/m.test(text)) ? 'csv' : 'txt';
}
