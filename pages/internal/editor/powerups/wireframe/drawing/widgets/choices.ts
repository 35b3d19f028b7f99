/*
 * Offers a drop-down field with a label, a value and a downward chevron, and leaves all of its
 * drawing to signedField.
 */
import { LABEL_PROP, signedField } from '../pen/pieces.ts';
import { widget } from '../widget.ts';

export default {
  dropdown: widget({
    label: 'Drop-down field',
    w: 260,
    h: 64,
    common: true,
    control: 'text',
    props: { label: 'Label', value: 'Choose one', labelPos: LABEL_PROP },
    draw: (pen, { label, value, labelPos }, theme) => signedField(pen, { label, value, labelPos }, 'chevron-down', theme),
  }),
};
