import { getSchema, type JSONContent } from '@tiptap/core';
import Quill from 'quill';
import { expect, test } from 'vitest';
import type { Formats, Op } from '#contract/powerups/rich-text.ts';
import { randomNumbers } from '#editor/testing/random-edits.ts';
import { opsOfTree, treeOf } from './additions.ts';
import { documentExtensions } from './nodes.ts';

type Blot = new (...all: never[]) => object;
const base = (path: string) => Quill.import(path) as Blot & { create(value?: unknown): HTMLElement };

/** The names under which documents store what this editor does not know, each with a place for its value. */
function register(): void {
  const [Block, Embed, BlockEmbed, Inline] = ['blots/block', 'blots/embed', 'blots/block/embed', 'blots/inline'].map(base) as [
    ...[ReturnType<typeof base>, ReturnType<typeof base>, ReturnType<typeof base>, ReturnType<typeof base>],
  ];
  // Makes one blot that stores whatever value it is given. With isFormat the value comes back as
  // an attribute of the text or line, otherwise as the content of an embed.
  const keeping = (Kind: ReturnType<typeof base>, blotName: string, tagName: string, className: string, isFormat = false) => {
    // An element without a stored value reads as null instead of making JSON.parse fail.
    const read = (node: HTMLElement) => JSON.parse(node.dataset.stored ?? 'null');
    class Kept extends Kind {
      static blotName = blotName;
      static tagName = tagName;
      static className = className;

      static override create(value: unknown): HTMLElement {
        const node = Object.assign(document.createElement(tagName), { className });
        node.dataset.stored = JSON.stringify(value);
        return node;
      }

      static value = read;
      /**
       * Undefined for embeds, so that their value is not reported a second time as a format.
       */
      static formats = (node: HTMLElement) => (isFormat ? read(node) : undefined);
    }
    // The second argument lets a blot take the place of one that Quill already has under that
    // name, such as header or link, without a warning.
    Quill.register(Kept as never, true);
  };
  keeping(Block, 'header', 'h1', 'kept-header', true);
  keeping(Block, 'qzcallout', 'div', 'kept-callout', true);
  keeping(Block, 'flex-table', 'div', 'flex-table', true);
  keeping(Inline, 'link', 'a', 'kept-link', true);
  for (const name of ['image', 'qzlabel', 'qznumbering', 'qzbutton', 'qzhtmlframe']) keeping(Embed, name, 'span', `kept-${name}`);
  for (const name of ['qztable', 'embedframe']) keeping(BlockEmbed, name, 'section', `kept-${name}`);
}

test('an editor by others loads random documents and gives the same operations back', () => {
  register();
  const { next, pick } = randomNumbers(11);
  const schema = getSchema(documentExtensions);
  const editor = new Quill(document.createElement('div'));
  // Numbers the words and objects through all rounds, so that pieces which change places or get
  // lost show up in the comparison.
  let count = 0;
  const link = () => JSON.stringify({ href: 'https://example.com', target: '_blank', internal: 'false', design: 'false' });
  const words = (): Op[] =>
    Array.from({ length: 1 + next(4) }, () => {
      const attributes: Formats | undefined = pick([undefined, { bold: true }, { italic: true, underline: true }, { link: link() }]);
      return { insert: `word${count++} `, ...(attributes && { attributes }) };
    });
  const object = (): Op =>
    pick<Op>([
      { insert: { image: { url: `${count++}.png`, alt: 'A', annotated: null, shadow: 'yes', border: 'no', width: '40%' } } },
      { insert: { qzlabel: { id: `${count++}`, text: 'Label' } } },
      { insert: { qznumbering: { id: 'n', bgcolor: '#112233', txtcolor: '#ffffff', num: count++ } } },
      { insert: { qzbutton: { label: `Go ${count++}`, radius: 4 } } },
      { insert: { qzhtmlframe: { block: `<b>${count++}</b>` } } },
    ]);
  const line = (): Op[] => {
    // Undefined is listed twice, which gives plain lines two of the eight places.
    const formats = pick<Formats | undefined>([
      undefined,
      undefined,
      { blockquote: true },
      { list: 'bullet' },
      { list: 'ordered' },
      { 'flex-table': true },
      { header: JSON.stringify({ id: `h${count++}`, num: '2' }) },
      { qzcallout: { type: 'info' } },
    ]);
    // In Quill's operations the format of a line sits on its line break, not on its words.
    return [...words(), ...(next(3) === 0 ? [object()] : []), { insert: '\n', ...(formats && { attributes: formats }) }];
  };
  const block = (): Op =>
    pick<Op>([
      { insert: { embedframe: 'https://example.com' } },
      { insert: { qztable: { id: `t${count++}`, rows: [{ id: 'r', cells: [{ id: 'c', ops: [{ insert: 'Cell\n' }] }] }] } } },
    ]);
  // Through the schema and back, which gives the operations their settled form. Random ones may
  // differ from it, for instance by neighbours with equal attributes that belong together.
  const ofOurs = (ops: readonly Op[]) => opsOfTree(schema.nodeFromJSON(treeOf(ops)).toJSON() as JSONContent);
  for (let round = 0; round < 100; round++) {
    // The last line is text because a Quill document ends with a line break; after a block at the
    // end Quill would add one, and the comparison would fail.
    const ops = ofOurs([...Array.from({ length: 1 + next(8) }, () => (next(5) === 0 ? [block()] : line())).flat(), { insert: 'End\n' }]);
    editor.setContents(ops as never);
    // The copy through JSON leaves plain data to compare.
    expect(JSON.parse(JSON.stringify(editor.getContents().ops))).toEqual(ops);
    expect(ofOurs(editor.getContents().ops as Op[])).toEqual(ops);
  }
});
