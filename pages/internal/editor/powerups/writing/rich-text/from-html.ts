/*
 * Turns HTML into a flat list of ops, in which the words of a line come first and a "\n" op with
 * the format of the line closes it. readMarkup parses and strips the markup, then linesIn and
 * blockOf call each other down the tree: linesIn splits an element into lines, blockOf chooses the
 * format for a block. Inline content goes through wordsIn, which gathers marks on its way down.
 */
import { guidGenerator } from '#common/utils/ids.ts';
import { type Formats, joinOps, type Op } from '#contract/powerups/rich-text.ts';
import { isLink, writeLink } from './links.ts';

const marks: Readonly<Record<string, string>> = {
  b: 'bold',
  strong: 'bold',
  i: 'italic',
  em: 'italic',
  u: 'underline',
  s: 'strike',
  del: 'strike',
  strike: 'strike',
  code: 'code',
};
const blocks = 'address, article, aside, blockquote, div, dl, h1, h2, h3, h4, h5, h6, hr, li, ol, p, pre, section, table, ul';
const unseen = 'script, style, template, title, head, iframe, object';

/** Reads markup from outside, such as an answer of the AI, without an editor: what no document can hold is left out. */
export function readMarkup(markup: string): Op[] {
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  // Their text would otherwise be read as words.
  for (const element of body.querySelectorAll(unseen)) element.remove();
  return joinOps(linesIn(body, {}));
}

/** The lines of an element; what stands beside its blocks is a line of its own. */
function linesIn(element: Element, formats: Formats): Op[] {
  const lines: Op[] = [];
  let line: Op[] = [];
  const endLine = () => {
    // An empty line is blank too, as is one of mere spaces or breaks. A picture is no string, so
    // it keeps its line.
    const isBlank = line.every(({ insert }) => typeof insert === 'string' && !insert.trim());
    if (!isBlank) lines.push(...trimmed(line), { insert: '\n', attributes: formats });
    line = [];
  };
  for (const node of element.childNodes) {
    // An inline element around a block counts as a block as well. "a<p>b</p>c" gives three lines,
    // since the words before and after the block are closed separately.
    if (node instanceof Element && (node.matches(blocks) || node.querySelector(blocks))) {
      endLine();
      lines.push(...blockOf(node, formats));
    } else line.push(...wordsIn(node, {}));
  }
  endLine();
  return lines;
}

function blockOf(element: Element, formats: Formats): Op[] {
  const tag = element.localName;
  const level = /^h([1-6])$/.exec(tag)?.[1];
  // Levels below the third become the third: h5 gives 3.
  if (level) return linesIn(element, { header: Math.min(3, Number(level)) });
  if (tag === 'blockquote') return linesIn(element, { blockquote: true });
  if (tag === 'pre') {
    // Only the last line end is dropped, so blank lines within the code stay.
    const lines = element.textContent.replace(/\n$/, '').split('\n');
    return lines.flatMap((insert) => [{ insert }, { insert: '\n', attributes: { 'code-block': true } }]);
  }
  if (tag === 'ul' || tag === 'ol') {
    // The outermost list has no indent; one inside its items gets 1, the next 2.
    const indent = formats.list ? Number(formats.indent ?? 0) + 1 : 0;
    return linesIn(element, { list: tag === 'ul' ? 'bullet' : 'ordered', ...(indent > 0 && { indent }) });
  }
  if (tag !== 'table') return linesIn(element, formats);
  const rows = Array.from(element.querySelectorAll('tr'), (row) => ({
    id: guidGenerator(),
    cells: Array.from(row.querySelectorAll(':scope > :is(th, td)'), (cell) => ({
      id: guidGenerator(),
      ops: joinOps(linesIn(cell, {})),
      ...(cell.localName === 'th' && { isHead: true }),
    })),
  }));
  return rows.length > 0 ? [{ insert: { qztable: { id: guidGenerator(), rows } } }] : [];
}

function wordsIn(node: Node, formats: Formats): Op[] {
  // Line ends and indentation in the markup count as one space.
  if (node instanceof Text) return [{ insert: node.data.replace(/\s+/g, ' '), attributes: formats }];
  if (!(node instanceof Element)) return [];
  if (node.localName === 'br') return [{ insert: '\u2028' }];
  if (node.localName === 'img') {
    const [url, alt] = [node.getAttribute('data-address') ?? node.getAttribute('src') ?? '', node.getAttribute('alt') ?? ''];
    return url ? [{ insert: { image: { url, alt, annotated: null, shadow: 'no', border: 'no' } } }] : [];
  }
  const mark = marks[node.localName];
  const href = node.localName === 'a' ? (node.getAttribute('href') ?? '') : '';
  // Marks add up: in "<b>a<i>b</i></b>" the b is bold and italic. An address that isLink refuses
  // leaves its words without a link.
  const own = { ...formats, ...(mark && { [mark]: true }), ...(isLink(href) && { link: writeLink({ href }, false) }) };
  return [...node.childNodes].flatMap((child) => wordsIn(child, own));
}

/** Spaces at the ends of a line come from how the markup was written. */
function trimmed(line: readonly Op[]): Op[] {
  // Just the outer ends of a line are trimmed, as a space between two ops separates words.
  const trim = (op: Op, sign: RegExp): Op => (typeof op.insert === 'string' ? { ...op, insert: op.insert.replace(sign, '') } : op);
  return line.map((op, index) => {
    const first = index === 0 ? trim(op, /^\s+/) : op;
    return index === line.length - 1 ? trim(first, /\s+$/) : first;
  });
}
