import { Fragment, type Node, type Schema, Slice } from '@tiptap/pm/model';
import type { EditorView } from '@tiptap/pm/view';
import { blockToMarkdown } from './to-markdown.ts';

/** The type under which a copy keeps its structure for other markdown documents; the rest of the world gets markdown. */
const richType = 'application/x-qz-markdown';

/** What is copied, as markdown. */
export function sliceToMarkdown({ content }: Slice, schema: Schema): string {
  const rows: Node[] = [];
  let inline = Fragment.empty;
  content.forEach((node) => {
    if (node.isInline) inline = inline.addToEnd(node);
    else if (node.type.name === 'listItem') rows.push(schema.node('bulletList', null, node));
    else rows.push(node);
  });
  if (inline.size > 0) rows.push(schema.node('paragraph', null, inline));
  // A part of a line of code is no block.
  const [only, other] = rows;
  if (only && !other && only.type.name === 'codeBlock') return only.textContent;
  return rows.map((row) => blockToMarkdown(row)).join('\n\n');
}

/** The slice that pasted markdown comes to. A paragraph at either end joins the line that it comes into. */
export function sliceOf(nodes: readonly Node[]): Slice {
  const isOpen = (node: Node | undefined) => (node?.type.name === 'paragraph' ? 1 : 0);
  return new Slice(Fragment.from(nodes), isOpen(nodes[0]), isOpen(nodes.at(-1)));
}

export function keepStructure(view: EditorView, element: HTMLElement): void {
  const copy = ({ clipboardData: data }: ClipboardEvent) => {
    const rich = data?.getData('text/html');
    if (!data?.getData('text/plain')) return;
    if (rich) data.setData(richType, rich);
    data.clearData('text/html');
  };
  // The editor has filled the clipboard by the time that the event comes here.
  element.addEventListener('copy', copy);
  element.addEventListener('cut', copy);
  const paste = (event: ClipboardEvent) => {
    const rich = event.clipboardData?.getData(richType);
    if (!rich || !view.editable || view.state.selection.$from.parent.type.spec.code) return;
    event.preventDefault();
    event.stopPropagation();
    view.pasteHTML(rich, event);
  };
  element.addEventListener('paste', paste, { capture: true });
}
