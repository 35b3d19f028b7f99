/*
 * Derives the node types of a parsed page from the signatures of the parsing functions, and gives
 * the guards that narrow a node to one of them.
 */
import type { DomUtils } from 'htmlparser2';
import type { parseShallow } from '../base/shallow.ts';

export type Document = ReturnType<typeof parseShallow>;
export type ParsedElement = ReturnType<typeof DomUtils.getElementsByTagName>[number];
type Node = ParsedElement['children'][number];
type Text = Extract<Node, { data: string }>;

export const isElement = (node: Node | Document | ParsedElement['parent']): node is ParsedElement => node !== null && 'attribs' in node;
export const isTextNode = (node: Node): node is Text => node.type === 'text';
