import { isTextField } from './focus.ts';

/** How long pastes are for a copy that the system neither takes nor refuses, in milliseconds. On a busy machine it takes some for seconds. */
const patience = 5000;

/** What was copied here last, while the clipboard of the system does not have it. */
let coming: { readonly text: string; readonly markup?: string; readonly isOver: Promise<void> } | undefined;

/**
 * Copies a text to the clipboard, with markup beside it for programs that take it. Rejects when the window may not use it, as while another
 * has the focus.
 */
export function copyToClipBoard4(text: string, markup?: string): Promise<void> {
  const clipboard = navigator.clipboard as Clipboard | undefined;
  if (!clipboard) return copySelected(text);
  const taking = markup ? clipboard.write([new ClipboardItem({ 'text/plain': text, 'text/html': markup })]) : clipboard.writeText(text);
  const end = () => {
    if (coming === copy) coming = undefined;
  };
  const copy = {
    text,
    markup,
    isOver: Promise.race([taking, new Promise<void>((resolve) => setTimeout(resolve, patience))]).then(end, end),
  };
  coming = copy;
  return taking;
}

/** What is pasted instead of what the system gives: until it has taken a copy, that is what was there before. */
export function comingCopy(): DataTransfer | undefined {
  if (!coming) return undefined;
  const data = new DataTransfer();
  data.setData('text/plain', coming.text);
  if (coming.markup) data.setData('text/html', coming.markup);
  return data;
}

/** The browser has copied something else since, as from a field. */
export function forgetComingCopy(): void {
  coming = undefined;
}

/** Resolves when the clipboard of the system can be read: it has what was copied here, or will not take it. */
export const clipboardReady = async (): Promise<void> => coming?.isOver;

/** Browsers give a page that has come without encryption, such as a public link in an office, no other clipboard. */
async function copySelected(text: string): Promise<void> {
  const focused = document.activeElement as HTMLElement | null;
  const field = Object.assign(document.createElement('textarea'), { value: text, ariaHidden: 'true' });
  field.style.position = 'fixed';
  // Behind an open dialog nothing takes the focus.
  (focused?.closest('dialog') ?? document.body).append(field);
  field.select();
  const isCopied = document.execCommand('copy');
  field.remove();
  focused?.focus({ preventScroll: true });
  if (!isCopied) throw new Error('The clipboard cannot be reached');
}

/** Answers whether the text was copied in one of the two ways that a browser has. */
export const isCopied = (text: string): Promise<boolean> =>
  copyToClipBoard4(text)
    .catch(() => copySelected(text))
    .then(
      () => true,
      () => false,
    );

/** Pastes by an event, as the keys do, so that listeners for that see it too. */
export function pasteInto(element: Element, clipboardData: DataTransfer): void {
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true, composed: true });
  if (element.dispatchEvent(event) && isTextField(element)) document.execCommand('insertText', false, clipboardData.getData('text/plain'));
}
