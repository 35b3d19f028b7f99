import { withProperties } from '../../base/kind.ts';
import { fieldBorder } from '../field.ts';
import { DropdownField } from './DropdownField.ts';

export { DropdownSettings as QZ_DropdownSettings } from './DropdownField.ts';

/** A drop-down of older pages, with one border. */
export class QZ_Dropdown extends withProperties(DropdownField, fieldBorder()) {}
