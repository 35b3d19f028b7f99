import type { TextEditor } from './TextEditor.ts';
import { toggleLink } from './toggle-link.ts';

/** Keys with Ctrl, on a Mac with ⌘, by their place on the keyboard. The browser has those for bold, italic, underlined and undo. */
export const textKeys: Readonly<Record<string, (text: TextEditor) => void>> = {
  KeyK: toggleLink,
  'Shift+KeyL': (text) => text.run('justifyLeft'),
  'Shift+KeyE': (text) => text.run('justifyCenter'),
  'Shift+KeyR': (text) => text.run('justifyRight'),
  'Shift+Digit7': (text) => text.run('insertOrderedList'),
  'Shift+Digit8': (text) => text.run('insertUnorderedList'),
};
