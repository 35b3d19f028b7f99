import { withProperties } from '../../base/kind.ts';
import { fieldBorder } from '../field.ts';
import { TextAreaField } from './TextAreaField.ts';

/** A text area of older pages, with one border. */
export class QZ_TextArea extends withProperties(TextAreaField, fieldBorder(), { lineHeight: 1.3 }) {}
