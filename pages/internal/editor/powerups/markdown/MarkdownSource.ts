import { DOMParser, Fragment, type Node, type Schema } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import { differences } from '#common/utils/differences.ts';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { caretSigns } from '#common/utils/word-hunks.ts';
import { replaceSmallest } from '../writing/replace-smallest.ts';
import { withoutSigns } from '../writing/SharedText.ts';
import { blocksOf } from './to-html.ts';
import { blockToMarkdown, markdownStyleOf } from './to-markdown.ts';

/** A block of the written view with its place in the source. */
interface Known {
  readonly node: Node;
  readonly text: string;
  /** What stands before it in the source. */
  readonly gap: string;
}

/** An empty row has no place in a source. */
const isBlank = (node: Node): boolean => node.type.name === 'paragraph' && node.content.size === 0;

/** Keeps a written document and its source together: what nobody touches stands there as it was typed. */
export class MarkdownSource {
  private known: readonly Known[] = [];
  private rest = '';
  private readonly parser: DOMParser;

  constructor(private readonly schema: Schema) {
    this.parser = DOMParser.fromSchema(schema);
  }

  /** The written blocks of a source. */
  parse(source: string): Node[] {
    return blocksOf(source).blocks.map(({ html }) => this.parseBlock(html));
  }

  /** The source of a document as it is now. */
  read(doc: Node): string {
    const { known } = this;
    const nodes = doc.content.content.filter((node) => !isBlank(node));
    const origins = new Map<number, number>();
    const texts = new Map<number, string>();
    let place = 0;
    const keepUntil = (end: number, from: number) => {
      for (let index = place; index < end; index++) origins.set(from - end + index, index);
    };
    const hunks = differences(
      known.map(({ node }) => node),
      nodes,
    );
    for (const { start, end, from, to } of hunks) {
      keepUntil(start, from);
      for (let index = from; index < to; index++) {
        const old = end - start === to - from ? start + index - from : -1;
        const [before, node] = [known[old], nodes[index] as Node];
        if (before) origins.set(index, old);
        texts.set(index, before ? this.changedText(before, node) : this.textOf(node));
      }
      place = end;
    }
    keepUntil(known.length, nodes.length);
    this.known = nodes.map((node, index): Known => {
      const origin = origins.get(index) ?? -1;
      const before = known[origin];
      const text = texts.get(index) ?? before?.text ?? this.textOf(node);
      const isNextToSame = before && (origins.get(index - 1) ?? -1) === origin - 1;
      const isSameKind = known[origin - 1]?.node.type === nodes[index - 1]?.type && before?.node.type === node.type;
      const isKept = isNextToSame && (isSameKind || /\n\s*\n/.test(before.gap));
      return { node, text, gap: isKept ? before.gap : index === 0 ? '' : '\n\n' };
    });
    return this.text;
  }

  /** The source of a document that is never shown. */
  peek(doc: Node): string {
    const { known } = this;
    const text = this.read(doc);
    this.known = known;
    return text;
  }

  /** The signs of a caret have been taken out of the document that `follow` has made. */
  forgetSigns(doc: Node): void {
    const nodes = doc.content.content.filter((node) => !isBlank(node));
    const known = this.known.filter(({ text }) => withoutSigns(text));
    if (nodes.length !== known.length) return;
    this.known = known.map(({ text, gap }, index) => ({ node: nodes[index] as Node, text: withoutSigns(text), gap }));
  }

  /** Changes a document, which `read` has seen last, into that of another source. Only the blocks that differ are touched. */
  follow(change: Transaction, source: string): void {
    const { known } = this;
    const { blocks, rest } = blocksOf(source);
    const hunks = differences(
      known.map(({ text }) => text),
      blocks.map(({ text }) => text),
    );
    const places = placesOf(change.doc, known);
    const nodes = blocks.map(({ html }) => this.parseBlock(html));
    for (const { start, end, from, to } of hunks.toReversed()) {
      const before = places[start - 1];
      const at = places[start]?.from ?? before?.to ?? 0;
      const [first, last] = start < end ? [at, places[end - 1]?.to ?? at] : [before?.to ?? at, before?.to ?? at];
      replaceSmallest(change, first, last, Fragment.from(nodes.slice(from, to)));
    }
    // A document is never without a row.
    if (change.doc.childCount > 1 && known.length === 0 && change.doc.lastChild && isBlank(change.doc.lastChild)) {
      const { size } = change.doc.content;
      change.delete(size - change.doc.lastChild.nodeSize, size);
    }
    const shown = () => change.doc.content.content.filter((node) => !isBlank(node));
    const filled = blocks.filter((_, index) => !isBlank(nodes[index] as Node));
    if (shown().length !== filled.length) change.replaceWith(0, change.doc.content.size, nodes);
    this.known = shown().map((node, index) => ({ node, text: filled[index]?.text ?? '', gap: filled[index]?.gap ?? '' }));
    this.rest = rest;
  }

  /** The position in the document of a place in the source; the end of its block if it lies within marks. */
  placeIn(doc: Node, place: number): number | undefined {
    const places = placesOf(doc, this.known);
    let start = 0;
    for (const [index, { gap, text }] of this.known.entries()) {
      const at = place - start - gap.length;
      start += gap.length + text.length;
      const block = places[index];
      if (place > start || !block) continue;
      const [sign = ''] = caretSigns;
      const marked = this.parseBlock(blocksOf(text.slice(0, Math.max(at, 0)) + sign + text.slice(Math.max(at, 0))).blocks[0]?.html ?? '');
      let found = block.to - block.from - 2;
      marked.descendants((node, pos) => {
        const index = node.text?.indexOf(sign) ?? -1;
        if (index >= 0) found = pos + index;
      });
      return Math.min(block.from + 1 + found, block.to - 1);
    }
    return undefined;
  }

  private parseBlock(html: string): Node {
    const template = document.createElement('template');
    template.innerHTML = html;
    return this.parser.parse(template.content).firstChild ?? this.schema.node('paragraph');
  }

  /** The smallest change to the text of a block that makes it say what the user has written. */
  private changedText({ node: old, text }: Known, node: Node): string {
    const style = markdownStyleOf(text);
    const [before, after] = [blockToMarkdown(old, style), blockToMarkdown(node, style)];
    if (before === after) return text;
    const changed = mergePlainWords(before, after, text);
    return this.means(changed, node) ? changed : this.textOf(node, after);
  }

  /** Signs that stand for themselves anyway need no backslash. */
  private textOf(node: Node, text = blockToMarkdown(node)): string {
    const plain = text.replace(/\\([!-/:-@[-`{-~])/g, '$1');
    return plain !== text && node.type.name !== 'codeBlock' && this.means(plain, node) ? plain : text;
  }

  private means(source: string, node: Node): boolean {
    const { definitions } = this;
    const [block, ...others] = this.parse([source, ...definitions].join('\n\n'));
    if (!block || others.length !== definitions.length) return false;
    return withoutRuns(blockToMarkdown(block)) === withoutRuns(blockToMarkdown(node));
  }

  /** The definitions of links, which count for the whole document. */
  private get definitions(): string[] {
    return this.known.filter(({ node }) => node.attrs.isHidden && /^\s*\[/.test(node.attrs.text)).map(({ text }) => text);
  }

  private get text(): string {
    return this.known.map(({ gap, text }) => gap + text).join('') + (this.known.length > 0 ? this.rest : '');
  }
}

/** A line shows several spaces as one. */
const withoutRuns = (text: string) => text.replace(/(?<=\S) +/g, ' ');

function placesOf(doc: Node, known: readonly Known[]): { readonly from: number; readonly to: number }[] {
  const places: { from: number; to: number }[] = [];
  doc.forEach((node, offset) => {
    if (node === known[places.length]?.node) places.push({ from: offset, to: offset + node.nodeSize });
  });
  return places;
}
