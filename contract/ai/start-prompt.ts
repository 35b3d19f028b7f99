import type { AIStart } from './start.ts';

/** What a new window is opened for: the first turn of its assistant, unless it begins with a template, a persona or a dialog. */
export interface ProjectStart extends Omit<AIStart, 'dialog'> {
  /** The id of a template of the store; empty where the service knows of none after all. */
  readonly template?: string;
  readonly dialog?: string;
}

/**
 * Writes what AI starts with as the key of a window answers it. Its first line says what comes along, and is empty for words alone: so
 * nothing that somebody types can be taken for one of the forms below.
 */
export function writeStart({ words, picture, document, persona, dialog }: AIStart): string {
  const forms = [
    picture && `fileai::${picture}`,
    document && `textai::${JSON.stringify(document)}`,
    persona && `conceptbuilder::${persona}`,
    dialog && `opendialog::${dialog}`,
  ];
  return `${forms.find(Boolean) ?? ''}\n${words}`;
}

/** Another service than ours may answer the bare words, the id of a template, or the name of a dialog. Nothing for a window that only opens. */
export function readStart(answer: string): ProjectStart | undefined {
  if (!answer) return undefined;
  const end = answer.indexOf('\n');
  const [first, words] = end < 0 ? [answer, ''] : [answer.slice(0, end), answer.slice(end + 1)];
  const [, form, value = ''] = /^(fileai::|textai::|conceptbuilder::|opendialog::|prompt-cached\*\*)(.*)$/s.exec(first) ?? [];
  if (form === 'fileai::') return { words, picture: value.trim() };
  if (form === 'textai::') return { words, document: JSON.parse(value) };
  if (form === 'conceptbuilder::') return { words, persona: value.trim() };
  if (form === 'opendialog::') return { words, dialog: value.trim() };
  if (form) return { words, template: value.trim() };
  return { words: first ? answer : words };
}
