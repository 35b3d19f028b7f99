/*
 * Adds nothing to `QZ_BulletList`; the catalogue offers the list by this name.
 */
import { QZ_BulletList } from './QZ_BulletList.ts';

export class QZ_BulletList_html extends QZ_BulletList {}
