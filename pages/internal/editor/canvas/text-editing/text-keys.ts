import type { TextEditor } from './TextEditor.ts';
import { toggleLink } from './toggle-link.ts';

/** Keys with Ctrl, on a Mac with ⌘, by their signs. The browser has those for bold, italic, underlined and undo. */
export const textKeys: Readonly<Record<string, (text: TextEditor) => void>> = {
  k: toggleLink,
  'Shift+l': (text) => text.run('justifyLeft'),
  'Shift+e': (text) => text.run('justifyCenter'),
  'Shift+r': (text) => text.run('justifyRight'),
  'Shift+7': (text) => text.run('insertOrderedList'),
  'Shift+8': (text) => text.run('insertUnorderedList'),
};
