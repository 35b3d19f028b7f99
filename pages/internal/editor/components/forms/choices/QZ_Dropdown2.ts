import { customCSS, withProperties } from '../../base/kind.ts';
import { fieldSides } from '../field.ts';
import { DropdownField } from './DropdownField.ts';

export { DropdownSettings as QZ_Dropdown2Settings } from './DropdownField.ts';

/** A drop-down with a border for each side, and any icon as its arrow. */
export class QZ_Dropdown2 extends withProperties(DropdownField, fieldSides(), { icon: 'fa-chevron-down' }, customCSS()) {}
