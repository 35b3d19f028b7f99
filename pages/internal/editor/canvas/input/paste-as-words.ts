import { display_ActionIndicator } from '#common/utils/notices.ts';
import { writtenText } from '../../components/base/layers.ts';
import { inRows } from '../../model/in-rows.ts';
import { readCopy } from '../../model/saved/copy-document.ts';

/** The `paste` of a text or a table: of copied components it takes the words, as their markup would show its source. */
export function pasteAsWords(event: ClipboardEvent): void {
  const copied = event.clipboardData?.getData('text/plain') ?? '';
  if (!/<(lattico|mindcove)copy/.test(copied)) return;
  // The field may lie in a frame, whose elements are of other classes: `instanceof` would not know it.
  const [field] = event.composedPath() as Element[];
  event.preventDefault();
  event.stopImmediatePropagation();
  void wordsOf(copied).then((lines) => {
    if (lines.length === 0) return display_ActionIndicator('Copied components cannot be pasted here');
    const words = lines.join('\n');
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', words);
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true, composed: true });
    if (field?.dispatchEvent(paste))
      field.ownerDocument.execCommand('insertText', false, field.localName === 'input' ? lines.join(' ') : words);
  });
}

/** The words of each component that has any, in reading order. */
async function wordsOf(copied: string): Promise<string[]> {
  const copy = await readCopy(copied).catch(() => null);
  const components = copy?.createComponents().filter((component) => writtenText(component).trim()) ?? [];
  return inRows(components).map((component) => writtenText(component).trim());
}
