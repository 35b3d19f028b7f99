/*
 * Keeps the table of block kinds that a row of text can take, each with its label, icon, search
 * words and shortcut, and narrows it to what a schema can hold. The task list stays in only where
 * the list item of the schema has a "checked" attribute; the other kinds come back for any schema,
 * in the order of the table.
 */
import type { Schema } from '@tiptap/pm/model';
import type { IconName } from '#common/icons.ts';
import type { RowType } from './rows.ts';

interface BlockType {
  readonly type: RowType;
  readonly label: string;
  readonly icon: IconName;
  /** Further words that find it, and what one may type in its place. */
  readonly words: string;
  /**
   * Absent for the plain paragraph, which has no sign to type.
   */
  readonly typed?: string;
}

const blockTypes: readonly BlockType[] = [
  { type: 'paragraph', label: 'Text', icon: 'letter-t', words: 'paragraph plain' },
  { type: 'heading1', label: 'Heading 1', icon: 'h-1', words: 'title large', typed: '#' },
  { type: 'heading2', label: 'Heading 2', icon: 'h-2', words: 'title', typed: '##' },
  { type: 'heading3', label: 'Heading 3', icon: 'h-3', words: 'title small', typed: '###' },
  { type: 'bulletList', label: 'Bulleted list', icon: 'list', words: 'unordered points', typed: '-' },
  { type: 'orderedList', label: 'Numbered list', icon: 'list-numbers', words: 'ordered steps', typed: '1.' },
  { type: 'taskList', label: 'Task list', icon: 'list-check', words: 'todo checklist', typed: '[ ]' },
  { type: 'blockquote', label: 'Quote', icon: 'blockquote', words: 'citation', typed: '>' },
  { type: 'codeBlock', label: 'Code block', icon: 'code', words: 'source', typed: '```' },
];

/** What a row can be in this kind of text. */
export const blockTypesOf = ({ nodes }: Schema): readonly BlockType[] =>
  nodes.listItem?.spec.attrs && 'checked' in nodes.listItem.spec.attrs ? blockTypes : blockTypes.filter(({ type }) => type !== 'taskList');
