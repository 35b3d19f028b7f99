/*
 * Makes up for what simulated keys leave out. In a text field the combination becomes an editing
 * command or a submit of the form; elsewhere Enter and Space click the elements that answer to
 * them, unless Ctrl or Meta is held.
 */
import { isTextField } from '#common/utils/focus.ts';
import type { Combination } from './keys.ts';

/** Does what a browser itself does after a real key, but not after a simulated one. */
export function doDefault(target: Element, { key, mods, printable }: Combination): void {
  const isCommand = mods.ctrl || mods.meta;
  if (isTextField(target)) {
    // A held Ctrl or Meta rules out typing: Ctrl+A finds `Ctrl+a`, Ctrl+B finds nothing and
    // inserts no "b".
    const command = isCommand ? commands[`Ctrl+${key.toLowerCase()}`] : (commands[key] ?? (printable ? 'insertText' : undefined));
    const isOneLine = target instanceof HTMLInputElement && key === 'Enter';
    if (command && !isOneLine) target.ownerDocument.execCommand(command, false, printable ? key : undefined);
    if (isOneLine) target.form?.requestSubmit();
  } else if (!isCommand && presses(target, key)) (target as HTMLElement).click();
}

const commands: Readonly<Record<string, string>> = {
  Enter: 'insertParagraph',
  Backspace: 'delete',
  Delete: 'forwardDelete',
  'Ctrl+a': 'selectAll',
};

const presses = (target: Element, key: string) =>
  (key === 'Enter' && target.matches('button, summary, a[href]')) ||
  (key === ' ' && target.matches('button, summary, input[type="checkbox"], input[type="radio"]'));
