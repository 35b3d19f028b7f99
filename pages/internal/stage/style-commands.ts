import { type Command, keyTable } from '#common/widgets/command.ts';
import type { TextStyle } from './Scene.ts';
import type { Writing } from './Writing.ts';

type Written = Pick<Writing<unknown>, 'words' | 'field'>;

const styled = (style: TextStyle, label: string, key: string): Command<Written> => ({
  label,
  icon: style,
  keys: [key],
  isOn: ({ words, field }) => words?.form?.has(field, style),
  run: ({ words, field }) => words?.form?.toggle(field, style),
});

/** The commands for the style of the selected letters, in a text that can have such. */
export const styleCommands = [
  styled('bold', 'Bold', 'Ctrl+b'),
  styled('italic', 'Italic', 'Ctrl+i'),
  styled('underline', 'Underline', 'Ctrl+u'),
];
export const styleKeys = keyTable(styleCommands);
