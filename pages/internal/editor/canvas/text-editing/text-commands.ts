/*
 * Describes the commands that format the words being written as plain data: each pairs a label, an
 * icon and keys with two functions that get the open `TextEditor`. Most hand a browser command
 * name to its `isOn` and `run`, while the link brings functions of its own.
 */
import type { IconName } from '#common/icons.ts';
import { type Command, keyTable } from '#common/widgets/command.ts';
import type { TextEditor } from './TextEditor.ts';
import { linkAtSelection, toggleLink } from './toggle-link.ts';

/** One that the browser's own editing knows by `name`. */
const command = (
  name: string,
  label: string,
  icon: IconName,
  key: Pick<Command<TextEditor>, 'keys' | 'shownKey'>,
): Command<TextEditor> => ({
  label,
  icon,
  ...key,
  isOn: (text) => text.isOn(name),
  run: (text) => text.run(name),
});

/** The commands for selected letters. Their keys are the browser's own. */
export const letterCommands = [
  command('bold', 'Bold', 'bold', { shownKey: 'Ctrl+b' }),
  command('italic', 'Italic', 'italic', { shownKey: 'Ctrl+i' }),
  command('underline', 'Underline', 'underline', { shownKey: 'Ctrl+u' }),
];

export const lineCommands = [
  command('justifyLeft', 'Left', 'align-left', { keys: ['Ctrl+Shift+l'] }),
  command('justifyCenter', 'Centre', 'align-center', { keys: ['Ctrl+Shift+e'] }),
  command('justifyRight', 'Right', 'align-right', { keys: ['Ctrl+Shift+r'] }),
  command('insertUnorderedList', 'Bullets', 'list', { keys: ['Ctrl+Shift+8'] }),
  command('insertOrderedList', 'Numbers', 'list-numbers', { keys: ['Ctrl+Shift+7'] }),
];

export const linkCommand: Command<TextEditor> = {
  label: 'Link',
  icon: 'link',
  keys: ['Ctrl+k'],
  // The caret somewhere in a link is enough for the command to be on, as no letters need to be
  // selected.
  isOn: (text) => linkAtSelection(text) !== null,
  run: toggleLink,
};

/**
 * `letterCommands` stay out, as they have only a `shownKey` and no `keys` to look up.
 */
export const textKeys = keyTable([...lineCommands, linkCommand]);
