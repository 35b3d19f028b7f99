import { QZ_List } from './QZ_List.ts';

/** The list of newer pages. */
export class QZ_List_html extends QZ_List {}
