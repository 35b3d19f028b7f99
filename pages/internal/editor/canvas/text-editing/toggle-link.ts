/*
 * Turns the link around the selection back into words, or asks for an address and links the
 * selection to it.
 */
import { askText } from '#common/widgets/questions.ts';
import type { TextEditor } from './TextEditor.ts';

/** Asks where the chosen letters lead; those that already lead somewhere become plain text. */
export async function toggleLink(text: TextEditor): Promise<void> {
  const link = linkAtSelection(text);
  if (link) {
    text.field.focus({ preventScroll: true });
    // `unlink` works on the selection, so a caret inside the link is widened to all of it.
    getSelection()?.selectAllChildren(link);
    text.run('unlink');
    return;
  }
  const address = await askText('Add a link', { label: 'Address', value: 'https://', action: 'Add' });
  // The field may have left the page while the question was open.
  if (!address || !text.field.isConnected) return;
  const target = /^[a-z]+:/i.test(address) ? address : `https://${address}`;
  if (text.range.collapsed) text.run('insertHTML', linkTo(target));
  else text.run('createLink', target);
}

export function linkAtSelection({ range }: Pick<TextEditor, 'range'>): Element | null {
  const { commonAncestorContainer: node } = range;
  return (node instanceof Element ? node : node.parentElement)?.closest('.editor-text a') ?? null;
}

/**
 * Serialising an element escapes `&` and quotes in the address.
 */
const linkTo = (address: string) => Object.assign(document.createElement('a'), { href: address, textContent: address }).outerHTML;
