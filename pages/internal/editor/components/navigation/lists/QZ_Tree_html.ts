import { QZ_Tree } from './QZ_Tree.ts';

/** The tree of newer pages. */
export class QZ_Tree_html extends QZ_Tree {}
