/*
 * Holds two fixed lists of components that can be put into a frame, one for designs and one for
 * wireframes. A toolbar draws a row from the label and icon of an entry, and hands its `kind` to
 * the editor to create or drag the component.
 */
import type { IconName } from '#common/icons.ts';

/** An entry that the toolbar of a frame offers to put into it. */
export interface AddedItem {
  /** The name of its kind. */
  readonly kind: string;
  readonly label: string;
  readonly icon: IconName;
}

const item = (kind: string, label: string, icon: IconName): AddedItem => ({ kind, label, icon });

/**
 * The rows appear in the order of this array.
 */
export const designItems: readonly AddedItem[] = [
  item('QZ_Text', 'Text', 'letter-t'),
  item('QZ_Rectangle2', 'Rectangle', 'square'),
  item('QZ_Ellipse2', 'Ellipse', 'circle'),
  item('QZ_ImageComp', 'Picture', 'photo'),
  item('QZ_Button2', 'Button', 'rectangle'),
  item('QZ_HRuler2', 'Line', 'line'),
  item('QZ_Note2', 'Note', 'sticker-2'),
  item('QZ_ColorCode_ID', 'Colour swatch', 'color-swatch'),
];

/**
 * Text, button, rectangle and picture are in both lists with the same label and icon, so a change
 * to one of them concerns both.
 */
export const wireframeItems: readonly AddedItem[] = [
  item('QZ_Text', 'Text', 'letter-t'),
  item('QZ_Button2', 'Button', 'rectangle'),
  item('QZ_TextInput2', 'Text field', 'cursor-text'),
  item('QZ_TextArea2', 'Text area', 'forms'),
  item('QZ_Dropdown2', 'Dropdown', 'chevron-down'),
  item('QZ_CheckBox2', 'Checkbox', 'square-check'),
  item('QZ_RadioButton2', 'Radio button', 'circle-dot'),
  item('QZ_Rectangle2', 'Rectangle', 'square'),
  item('QZ_ImageComp', 'Picture', 'photo'),
  item('QZ_VerticalBarChart', 'Bar chart', 'chart-bar'),
];
